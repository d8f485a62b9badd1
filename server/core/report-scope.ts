import { and, isNull, or, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { visibility } from './access'
import { paged, paging } from './answers'
import type { Context } from './context'
import { jsonRowsOf } from './database'
import { asDay, localTime, today } from './dates'
import { askedPeriod, asMonth, asRange, daysOfYear, type Days } from './periods'
import { asIds, asList } from './query'
import { during, equals, inWorkingBranch, matches } from './resource'

export interface Order<Row> {
  /** Columns that the caller can sort by. The report begins with the highest of the first; the next ones part equals. */
  sort: readonly [keyof Row & string, ...(keyof Row & string)[]]
  /** By what a column is sorted that holds an id, but shows a name. */
  shownAs?: { [Column in keyof Row]?: keyof Row & string }
  /** It begins with the lowest instead, as names and dates do. */
  ascending?: boolean
  /** Of many rows only the day is known: then those that were made last stand first in it. */
  ofDays?: boolean
  /** The column that is meant where a direction is sent with no `sort_by` at all. */
  unnamed?: keyof Row & string
  /** Its rows are single records, not sums: counting them by a query of its own is quicker than holding them all. */
  ungrouped?: boolean
  /** The same rows without what is only joined to them, which an index can count. */
  counted?: SQL
  /** The first column is never empty. Only then can an index give its order from the highest on. */
  filled?: boolean
}

export type Part = ReturnType<typeof paging>
export type Page<Row> = ReturnType<typeof paged<Row>>

const everything = sql`true`

const orderOf = (
  { query }: Context,
  { sort, shownAs = {}, ascending, unnamed, ungrouped, filled, ofDays }: Order<any>,
) => {
  const wanted = query.sort_by ?? (query.sort_desc && unnamed)
  const asked = sort.includes(wanted)
  const first = asked ? wanted : sort[0]
  const descending = asked ? (query.sort_desc ?? query.sort_method) === 'desc' : !ascending
  // No two records share an id, and what nothing is sorted by need only be worked out for the page.
  const parting = ungrouped && sort.includes('id') ? sort.slice(0, sort.indexOf('id') + 1) : sort
  const others = parting
    .filter(name => name !== first)
    .map(name => sql`, ${sql.identifier(name)}${sql.raw(ofDays && name === 'id' && descending ? ' desc' : '')}`)
  const direction = `${descending ? 'desc' : 'asc'}${filled && first === sort[0] ? '' : ' nulls last'}`
  return sql`${sql.identifier(shownAs[first] ?? first)} ${sql.raw(direction)}${sql.join(others)}`
}

/** Runs the queries of a report. Their rows are typed where they are written: sql<{ total: number }>`…`. */
const readersOf = (context: Context) => {
  const rows = <Row>(query: SQL<Row>) => jsonRowsOf(context.db, query)
  const row = async <Row>(query: SQL<Row>) => (await rows(query))[0]

  return {
    rows,
    /** The one row of a query that adds up. */
    row,
    /** The rows in the order that the caller asks for. */
    sorted: <Row>(query: SQL<Row>, order: Order<NoInfer<Row>>) =>
      rows(sql<Row>`select * from (${query}) report order by ${orderOf(context, order)}`),
    /** The page of them that the caller asks for. */
    async page<Row>(query: SQL<Row>, order: Order<NoInfer<Row>>, part: Part = paging(context)): Promise<Page<Row>> {
      const countAll = sql<{ counted: number }>`select count(*) as counted from (${order.counted ?? query}) report`
      const found = await rows(sql<Row & { counted: number }>`
        select report.*, ${order.ungrouped ? sql`(${countAll})` : sql`count(*) over ()`} as counted from (${query}) report
        order by ${orderOf(context, order)} limit ${part.per_page} offset ${part.offset}`)
      // Beyond the last page no row tells how many there are.
      const { counted } = found[0] ?? (part.offset ? await row(countAll) : { counted: 0 })
      return paged(
        found.map(({ counted: _, ...fields }) => fields as Row),
        counted,
        part,
      )
    },
    /** The rows by one of their columns. */
    keyed: async <Row>(query: SQL<Row>, key: keyof Row): Promise<Record<string, Row>> =>
      Object.fromEntries((await rows(query)).map(entry => [String(entry[key] ?? ''), entry])),
    /** Each `value` by its `key`, as a chart reads them. */
    map: async <Value>(query: SQL<{ key: unknown; value: Value }>): Promise<Record<string, Value>> =>
      Object.fromEntries((await rows(query)).map(({ key, value }) => [String(key ?? ''), value])),
    /** Lists of the rows that agree in one of their columns. */
    async grouped<Row>(query: SQL<Row>, key: keyof Row): Promise<Record<string, Row[]>> {
      const groups = new Map<string, Row[]>()
      for (const entry of await rows(query)) {
        const name = String(entry[key] ?? '')
        if (!groups.get(name)?.push(entry)) groups.set(name, [entry])
      }
      return Object.fromEntries(groups)
    },
  }
}

const scopeOf = (context: Context, keysToSeeAll: string[]) => {
  const { query } = context
  const period = askedPeriod(context)
  const allOf = (conditions: (SQL | undefined)[]) => and(...conditions) ?? everything

  const oneOf = (column: PgColumn, value: unknown) => {
    const values = asList(value)
    const named = values.filter(entry => entry !== 'none')
    return or(equals(column, named), named.length < values.length ? isNull(column) : undefined)
  }
  const ofMembers = (column: PgColumn | SQL, value: unknown) =>
    asIds(value).length ? sql`${column} in ${asIds(value)}` : undefined

  return {
    context,
    ...readersOf(context),
    /** The first and last day of the period, as far as it has them. */
    days: { first: asDay(period[0], context), last: asDay(period[1], context) },
    /** Only records of members whose records the caller sees, and asks for by any of their names. */
    member: (column: PgColumn | SQL) =>
      allOf([
        visibility().recordAccess(context, column, keysToSeeAll),
        ...[query.member_id, query.representative_id, query.other_member_id].map(value => ofMembers(column, value)),
      ]),
    /** Only records that the caller's data filters let him see. */
    filtered: (table: PgTable) => visibility().withinFilters(context, table) ?? everything,
    /**
     * Narrows nothing, and guards nothing. Told the company beforehand, row security checks it once and not on each
     * row, which halves the time of reading a large table.
     */
    company: (table: { tenant_id: PgColumn }) => sql`${table.tenant_id} = ${context.tenant.id}`,
    /** Only records of the working branch. */
    branch: (column: PgColumn) => inWorkingBranch(context, column) ?? everything,
    /** Only what lies in the period (a range, day, month, quarter or year), or in the range that another field holds. */
    during: (column: PgColumn, ...fields: string[]) =>
      allOf(
        (fields.length ? fields.map(field => asRange(query[field])) : [period]).map(range =>
          during(column, range, context),
        ),
      ),
    /** Only what lies before the period; nothing where that has no beginning. */
    before: (column: PgColumn) => sql`(not (${during(column, period.slice(0, 1), context) ?? everything}))`,
    /** Only what does not lie after the period. */
    until: (column: PgColumn) => during(column, ['none', ...period.slice(1)], context) ?? everything,
    /** Only what has one of the values that these fields hold, by default that of its name; "none" stands for empty. */
    chosen: (column: PgColumn, ...fields: string[]) =>
      allOf((fields.length ? fields : [column.name]).map(field => oneOf(column, query[field]))),
    /** Only what holds the text of these fields in one of the columns. */
    containing: (columns: PgColumn[], ...fields: string[]) =>
      allOf((fields.length ? fields : ['search']).map(field => matches(columns, query[field]))),
    /** A moment by the caller's clock, for its hour or weekday. */
    local: (column: SQLWrapper) => localTime(context, column),
    /** The first day of the caller's day, week, month, quarter or year in which a moment lies, to group by it. */
    period: (unit: 'day' | 'week' | 'month' | 'quarter' | 'year', column: SQLWrapper) =>
      sql`date_trunc('${sql.raw(unit)}', ${localTime(context, column)})::date`,
    /** The number of that day in its month, of that month or quarter in its year, or of that year. */
    numberOf: (unit: 'hour' | 'day' | 'month' | 'quarter' | 'year', column: SQLWrapper) =>
      sql`extract(${sql.raw(unit)} from ${localTime(context, column)})::int`,
  }
}

/** The same caller and filters over other days. */
export const overDays = (scope: ReportScope, date_range: Days | undefined) =>
  scope.asking({ date: undefined, date_range })

export const overThisMonth = (scope: ReportScope) => overDays(scope, asMonth(today(scope.context), scope.context))

/** This month, where no other period is asked for. */
export const orThisMonth = (scope: ReportScope) => (scope.days.first ? scope : overThisMonth(scope))

/** This year, where no other period is asked for. */
export const orThisYear = (scope: ReportScope) =>
  scope.days.first ? scope : overDays(scope, daysOfYear(Number(today(scope.context).slice(0, 4))))

export interface ReportScope extends ReturnType<typeof scopeOf> {
  /** The same with other values of some filters, `undefined` for none; and with further rights that show everybody's records. */
  asking(changes: Context['query'], moreKeys?: string[]): ReportScope
}

/** Conditions and values for the SQL of a report, all of them by what the caller asks for and may see. */
export const reportScope = (context: Context, keysToSeeAll: string[]): ReportScope => ({
  ...scopeOf(context, keysToSeeAll),
  asking: (changes, moreKeys = []) =>
    reportScope({ ...context, query: { ...context.query, ...changes } }, [...keysToSeeAll, ...moreKeys]),
})
