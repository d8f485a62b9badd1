import { and, isNull, or, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { visibility } from './access'
import { paged, paging } from './answers'
import { asking } from './asking'
import type { Context } from './context'
import { jsonRowsOf } from './database'
import { asDay, localTime, today } from './dates'
import { askedPeriod, asMonth, asRange, daysOfYear, type Days } from './periods'
import { asIds, asList, asNames } from './query'
import { during, equals, holdsNames, inWorkingBranch, matches } from './resource'
import { plainOf } from './search'

export interface Order<Row> {
  /**
   * Columns that the caller can sort by. By default the report is sorted by the first, highest value first. The others
   * decide between equal rows.
   */
  sort: readonly [keyof Row & string, ...(keyof Row & string)[]]
  /** For columns that hold an id but show a name: the column with the name, by which they are sorted. */
  shownAs?: { [Column in keyof Row]?: keyof Row & string }
  /** The lowest value comes first instead, as suits names and dates. */
  ascending?: boolean
  /** Many rows have only a day and no time. Within a day, the rows that were entered last then come first. */
  ofDays?: boolean
  /** The column to sort by if the query has a direction but no `sort_by`. */
  unnamed?: keyof Row & string
  /**
   * Its rows are single records, not sums. They are then counted by a separate query, which is quicker than holding
   * them all.
   */
  ungrouped?: boolean
  /** The same rows without the tables that are joined only for display, so that an index can count them. */
  counted?: SQL
  /** The first column is never empty. Only then can an index return the rows from the highest value down. */
  filled?: boolean
  /** Columns whose totals over all pages `extra` gets. */
  sums?: readonly (keyof Row & string)[]
}

export type Part = ReturnType<typeof paging>
export type Page<Row> = ReturnType<typeof paged<Row>>

const everything = sql`true`

/** Names are sorted as they are found: without regard to capitals or to how their letters are typed. */
const sortedBy = (column: string) =>
  /(^|_)(name|company|title)$/.test(column) ? plainOf(sql`${sql.identifier(column)}::text`) : sql.identifier(column)

const orderOf = (
  { query }: Context,
  { sort, shownAs = {}, ascending, unnamed, ungrouped, filled, ofDays }: Order<any>,
) => {
  const wanted = query.sort_by ?? (query.sort_desc && unnamed)
  const asked = sort.includes(wanted)
  const first = asked ? wanted : sort[0]
  const descending = asked ? (query.sort_desc ?? query.sort_method) === 'desc' : !ascending
  // Each record has its own id, so columns after it decide nothing. Leaving them out saves work for rows outside the
  // page.
  const parting = ungrouped && sort.includes('id') ? sort.slice(0, sort.indexOf('id') + 1) : sort
  const others = parting
    .filter(name => name !== first)
    .map(name => sql`, ${sortedBy(name)}${sql.raw(ofDays && name === 'id' && descending ? ' desc' : '')}`)
  const direction = `${descending ? 'desc' : 'asc'}${filled && first === sort[0] ? '' : ' nulls last'}`
  return sql`${sortedBy(shownAs[first] ?? first)} ${sql.raw(direction)}${sql.join(others)}`
}

/**
 * Functions that run the queries of a report. The type of the rows stands with the query: sql<{ total: number }>`…`.
 */
const readersOf = (context: Context) => {
  const rows = <Row>(query: SQL<Row>) => jsonRowsOf(context.db, query)
  const row = async <Row>(query: SQL<Row>) => (await rows(query))[0]

  /** The page that the caller has asked for, with the totals of the `sums` over all pages. */
  const summedPage = async <Row>(query: SQL<Row>, order: Order<NoInfer<Row>>, part: Part = paging(context)) => {
    const { sums = [], ungrouped, counted = query } = order
    type All = Record<string, number>
    const added = (over: SQL) =>
      sql.join(
        sums.map(name => sql`, coalesce(sum(${sql.identifier(name)}) ${over}, 0) as ${sql.identifier(`all ${name}`)}`),
      )
    const countAll = sql`select count(*) as counted from (${counted}) report`
    const found = await rows(sql<Row & All>`
      select report.*, ${ungrouped ? sql`(${countAll})` : sql`count(*) over ()`} as counted ${added(sql`over ()`)}
      from (${query}) report order by ${orderOf(context, order)} limit ${part.per_page} offset ${part.offset}`)
    // After the last page there is no row that would hold the count and the totals.
    const ofAll = sums.length ? sql`select count(*) as counted ${added(sql``)} from (${query}) report` : countAll
    const all: All = found[0] ?? (part.offset ? await row(ofAll) : { counted: 0 })
    const beside = new Set(['counted', ...sums.map(name => `all ${name}`)])
    const own = found.map(
      entry => Object.fromEntries(Object.entries(entry).filter(([name]) => !beside.has(name))) as Row,
    )
    return {
      page: paged(own, all.counted, part),
      sums: Object.fromEntries(sums.map(name => [name, all[`all ${name}`] ?? 0])),
    }
  }

  return {
    rows,
    /** The only row of a query that returns totals. */
    row,
    /** The rows in the order that the caller has asked for. */
    sorted: <Row>(query: SQL<Row>, order: Order<NoInfer<Row>>) =>
      rows(sql<Row>`select * from (${query}) report order by ${orderOf(context, order)}`),
    /** The page that the caller has asked for. */
    page: async <Row>(query: SQL<Row>, order: Order<NoInfer<Row>>, part?: Part) =>
      (await summedPage(query, order, part)).page,
    summedPage,
    /** The rows in an object, by the value of one column. */
    keyed: async <Row>(query: SQL<Row>, key: keyof Row): Promise<Record<string, Row>> =>
      Object.fromEntries((await rows(query)).map(entry => [String(entry[key] ?? ''), entry])),
    /** The `value` of each row in an object, by its `key`. Charts use this form. */
    map: async <Value>(query: SQL<{ key: unknown; value: Value }>): Promise<Record<string, Value>> =>
      Object.fromEntries((await rows(query)).map(({ key, value }) => [String(key ?? ''), value])),
    /** Lists of rows that have the same value in one column. */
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

const scopeOf = (context: Context, keysToSeeAll: string[], ofEverybody: boolean) => {
  const { query } = context
  /** Read only when it is needed, because a report without a period must not count as one that reads it. */
  let known: unknown[] | undefined
  const period = () => (known ??= askedPeriod(context))
  const allOf = (conditions: (SQL | undefined)[]) => and(...conditions) ?? everything

  const oneOf = (column: PgColumn, value: unknown) => {
    const values = holdsNames(column) ? asNames(value) : asList(value)
    const named = values.filter(entry => entry !== 'none')
    return or(equals(column, named), named.length < values.length ? isNull(column) : undefined)
  }
  const ofMembers = (column: PgColumn | SQL, value: unknown) =>
    asIds(value).length ? sql`${column} in ${asIds(value)}` : undefined

  return {
    context,
    ...readersOf(context),
    /** The first and last day of the period, if it has them. */
    get days() {
      const [first, last] = period().map(border => asDay(border, context))
      return { first, last }
    },
    /** Only records of members whose records the caller may see. If the query names members, only theirs. */
    member: (column: PgColumn | SQL) =>
      allOf([
        ofEverybody ? undefined : visibility().byAskedMembers(context, column, keysToSeeAll),
        ...[query.member_id, query.representative_id, query.other_member_id].map(value => ofMembers(column, value)),
      ]),
    /** Only records that the caller's data filters allow. */
    filtered: (table: PgTable) =>
      ofEverybody ? everything : (visibility().withinFilters(context, table) ?? everything),
    /**
     * Changes nothing in the result and protects nothing. But with this condition, row security is checked once and not
     * for each row, which halves the time of reading a large table.
     */
    company: (table: { tenant_id: PgColumn }) => sql`${table.tenant_id} = ${context.tenant.id}`,
    /** Only records of the working branch. */
    branch: (column: PgColumn) => inWorkingBranch(context, column) ?? everything,
    /**
     * Only records within the period (a range, day, month, quarter or year), or within the range of another query
     * field.
     */
    during: (column: PgColumn, ...fields: string[]) =>
      allOf(
        (fields.length ? fields.map(field => asRange(query[field])) : [period()]).map(range =>
          during(column, range, context),
        ),
      ),
    /** Only records before the period; none if the period has no beginning. */
    before: (column: PgColumn) => sql`(not (${during(column, period().slice(0, 1), context) ?? everything}))`,
    /** Only records up to the end of the period. */
    until: (column: PgColumn) => during(column, ['none', ...period().slice(1)], context) ?? everything,
    /**
     * Only records with one of the values in these query fields. Without `fields`, the field has the name of the
     * column. "none" stands for an empty value.
     */
    chosen: (column: PgColumn, ...fields: string[]) =>
      allOf((fields.length ? fields : [column.name]).map(field => oneOf(column, query[field]))),
    /** Only records that contain the text of these query fields in one of the columns. */
    containing: (columns: PgColumn[], ...fields: string[]) =>
      allOf((fields.length ? fields : ['search']).map(field => matches(columns, query[field]))),
    /** A moment on the caller's clock, for its hour or weekday. */
    local: (column: SQLWrapper) => localTime(context, column),
    /**
     * The first day of the day, week, month, quarter or year that contains a moment, on the caller's calendar. Use it
     * for grouping.
     */
    period: (unit: 'day' | 'week' | 'month' | 'quarter' | 'year', column: SQLWrapper) =>
      sql`date_trunc('${sql.raw(unit)}', ${localTime(context, column)})::date`,
    /** The number of a moment's hour, day, month, quarter or year on the caller's clock. */
    numberOf: (unit: 'hour' | 'day' | 'month' | 'quarter' | 'year', column: SQLWrapper) =>
      sql`extract(${sql.raw(unit)} from ${localTime(context, column)})::int`,
  }
}

/** The same caller and filters, but for other days. */
export const overDays = (scope: ReportScope, date_range: Days | undefined) =>
  scope.asking({ date: undefined, date_range })

export const overThisMonth = (scope: ReportScope) => overDays(scope, asMonth(today(scope.context), scope.context))

/** This month, if the query names no period. */
export const orThisMonth = (scope: ReportScope) => (scope.days.first ? scope : overThisMonth(scope))

/** This year, if the query names no period. */
export const orThisYear = (scope: ReportScope) =>
  scope.days.first ? scope : overDays(scope, daysOfYear(Number(today(scope.context).slice(0, 4))))

export interface ReportScope extends ReturnType<typeof scopeOf> {
  /**
   * The same scope with other values for some filters; `undefined` removes one. `moreKeys` are further rights that show
   * everybody's records.
   */
  asking(changes: Context['query'], moreKeys?: string[]): ReportScope
  /** The same scope with the records of all members, for figures of the whole company such as its accounts. */
  ofEverybody(): ReportScope
}

/** Conditions and values for the SQL of a report. They follow the caller's query and what he may see. */
export const reportScope = (context: Context, keysToSeeAll: string[], ofEverybody = false): ReportScope =>
  Object.assign(scopeOf(context, keysToSeeAll, ofEverybody), {
    asking: (changes: Context['query'], moreKeys: string[] = []) =>
      reportScope(asking(context, changes), [...keysToSeeAll, ...moreKeys], ofEverybody),
    ofEverybody: () => reportScope(context, keysToSeeAll, true),
  })
