import { appOfPath } from '@contract/apps'
import { sql, type SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { keysToSeeAll, recordAccess, withinFilters } from '../modules/team/access'
import { paged, paging } from './answers'
import type { Context } from './context'
import { localTime } from './dates'
import { get, type Access } from './endpoint'
import { exportedPage, exportRows, type SheetColumn } from './export'
import { completeRows, type Fields } from './record'
import { during, equals, inWorkingBranch } from './resource'

/** Conditions and values for the SQL of a report, all of them by what the caller asks for and may see. */
export interface ReportScope {
  context: Context
  /** Only records of members whose records the caller sees. */
  member(column: PgColumn | SQL): SQL
  /** Only records that the caller's data filters let him see. */
  filtered(table: PgTable): SQL
  /** Only records of the working branch. */
  branch(column: PgColumn): SQL
  /** Only what lies in the range of dates that a field of the query holds. */
  during(column: PgColumn, field?: string): SQL
  /** Only what has one of the values that a field of the query holds, if there is any. */
  chosen(column: PgColumn, field?: string): SQL
  /** A moment by the caller's clock, for its hour or weekday. */
  local(column: PgColumn): SQL
  /** The first day of the caller's day, week, month or year in which a moment lies, to group by it. */
  period(unit: 'day' | 'week' | 'month' | 'year', column: PgColumn): SQL
}

interface ReportOptions extends Access {
  /** Columns that the caller can sort by. The report begins with the highest of the first; the next ones part equals. */
  sort: readonly [string, ...string[]]
  /** Under which name the client looks for the rows; by default they are the answer. */
  rows?: string
  /** Without paging all rows are answered, as a chart needs them. */
  paged?: boolean
  perPage?: number
  /** Further fields of the rows, as a `record(...)` has them. */
  fields?: Fields
  /** Figures beside the rows. */
  extra?: (scope: ReportScope) => Promise<object>
  /** Offers the report as a spreadsheet. */
  sheet?: SheetColumn[]
}

const scopeOf = (context: Context, keys: string[]): ReportScope => {
  const { query } = context
  const all = sql`true`
  return {
    context,
    member: column => recordAccess(context, column, keys) ?? all,
    filtered: table => withinFilters(context, table) ?? all,
    branch: column => inWorkingBranch(context, column) ?? all,
    during: (column, field = 'date_range') => during(column, query[field], context) ?? all,
    chosen: (column, field = column.name) => equals(column, query[field]) ?? all,
    local: column => localTime(context, column),
    period: (unit, column) => sql`date_trunc('${sql.raw(unit)}', ${localTime(context, column)})::date`,
  }
}

/** One query as a report: the frame sorts it, cuts it into pages and writes it into spreadsheets. */
export const report = (path: string, options: ReportOptions, select: (scope: ReportScope) => SQL) => {
  const { sort, rows: place, fields = {}, sheet, perPage } = options
  const keys = keysToSeeAll(options.app ?? appOfPath(path))

  const orderFor = ({ query: { sort_by, sort_desc } }: Context) => {
    const asked = sort.includes(sort_by)
    const first = asked ? sort_by : sort[0]
    const others = sort.filter(name => name !== first).map(name => sql`, ${sql.identifier(name)}`)
    const direction = sql.raw(asked && sort_desc !== 'desc' ? 'asc' : 'desc')
    return sql`${sql.identifier(first)} ${direction} nulls last${sql.join(others)}`
  }

  /** Beyond the last page no row tells how many there are. */
  const countAll = async ({ db, query }: Context, scope: ReportScope) => {
    if (!(Number(query.page) > 1)) return 0
    const { rows } = (await db.execute(sql`select count(*) as total from (${select(scope)}) report`)) as unknown as {
      rows: { total: number }[]
    }
    return rows[0].total
  }

  const answer = async (context: Context) => {
    const scope = scopeOf(context, keys)
    const exported = sheet && exportedPage(context)
    const page = exported ?? paging(context, perPage)
    const part = options.paged === false && !exported ? sql`` : sql`limit ${page.per_page} offset ${page.offset}`
    // As JSON, numbers and dates come in the same form from every database.
    const { rows } = (await context.db.execute(sql`
      select to_jsonb(page) - 'counted' as row, counted from (
        select report.*, count(*) over () as counted from (${select(scope)}) report
        order by ${orderFor(context)} ${part}
      ) page`)) as unknown as { rows: { row: Record<string, any>; counted: number }[] }
    const records = await completeRows(
      context,
      fields,
      rows.map(({ row }) => row),
    )
    if (exported) return exportRows(context, sheet!, records)

    const extra = await options.extra?.(scope)
    if (options.paged === false) return { [place ?? 'data']: records, ...extra }
    const list = paged(records, rows[0]?.counted ?? (await countAll(context, scope)), page, place ? undefined : extra)
    return place ? { [place]: list, ...extra } : list
  }
  return get(path, answer, { for: options.for, app: options.app, can: options.can })
}
