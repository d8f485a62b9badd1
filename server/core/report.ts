import { appOfPath } from '@contract/apps'
import { isTruthy } from '@contract/values'
import type { SQL } from 'drizzle-orm'
import { keysToSeeAll } from './access'
import { paged as withPaginator, paging } from './answers'
import type { Context } from './context'
import { get, type Access, type Endpoint } from './endpoint'
import { exportedPage, exportRows, type SheetColumn } from './export'
import { completeRows, type Field, type Fields, type Sent } from './record'
import { reportScope, type Order, type Page, type Part, type ReportScope } from './report-scope'

export type { ReportScope }

/** An endpoint that also gives its page the type of the answer: `useReport<typeof areaSales>(...)`. */
export interface Report<Path extends string = string, Answer = unknown, Row = unknown> extends Endpoint {
  path: Path
  /** Only for the types; never set. */
  holds?: { answer: Sent<Answer>; row: Sent<Row> }
}

const scoped = <Path extends string>(path: Path, access: Access, answer: (scope: ReportScope) => unknown) => {
  const keys = keysToSeeAll(access.app ?? appOfPath(path))
  const { for: audience, app, can } = access
  return { ...get(path, context => answer(reportScope(context, keys)), { for: audience, app, can }), path }
}

/**
 * The rows that are asked for as a spreadsheet, if any: all with `exportable` or `export`, one part with
 * `should_export`.
 */
const exportedPart = ({ query }: Context, partSize?: number): Part | undefined => {
  const part = exportedPage({ query: { ...query, exportable: query.exportable || isTruthy(query.export) } })
  if (!part || !partSize || !query.should_export) return part
  return { page: part.page, per_page: partSize, offset: (part.page - 1) * partSize }
}

const pageOf = <Row>(all: Row[], part: Part) =>
  withPaginator(all.slice(part.offset, part.offset + part.per_page), all.length, part)

type Completed<Row, F extends Fields> = Row & { [K in keyof F]: F[K] extends Field<infer V> ? V : never }

export type Paging = boolean | 'beside'

export interface ReportOptions<Row, F extends Fields, Extra, Place, Paged>
  extends Access, Omit<Order<NoInfer<Row>>, 'counted'> {
  /** The field of the answer in which the client finds the rows. By default the answer is the list of rows. */
  rows?: Place
  /** False answers all rows as a plain list, for charts. "beside" answers `{ data, pagination }`. */
  paged?: Paged
  perPage?: number
  /**
   * There are never many rows, as with countries. All are read at once; `extra` gets the rows of all pages first and
   * the `shown` ones second.
   */
  few?: boolean
  /** The query without the tables that are joined only for display. The rows are counted by it. */
  counts?: (scope: ReportScope) => SQL
  /** Further fields of the rows, as in a `record(...)`. */
  fields?: F
  /** Figures besides the rows: the totals of `sums` over all pages, or values for the rows of this page. */
  extra?: (
    scope: ReportScope,
    rows: NoInfer<Completed<Row, F>>[],
    shown: NoInfer<Completed<Row, F>>[],
    sums: Record<string, number>,
  ) => Extra | Promise<Extra>
  /** Offers the report as a spreadsheet. As a function, it can choose columns by the query and the rows. */
  sheet?:
    | NoInfer<SheetColumn<Completed<Row, F>>>[]
    | ((scope: ReportScope, rows: NoInfer<Completed<Row, F>>[]) => NoInfer<SheetColumn<Completed<Row, F>>>[])
  /** Rows in one part of the spreadsheet. The default is 500. */
  partSize?: number
}

type Answer<Row, Extra, Place, Paged> = Paged extends 'beside'
  ? { data: Row[]; pagination: Omit<Page<Row>, 'data'> } & Extra
  : Place extends string
    ? Record<Place, Paged extends false ? Row[] : Page<Row>> & Extra
    : Paged extends false
      ? Row[]
      : Page<Row> & { extra: Extra }

/** A report from one query. It can be sorted, is divided into pages, and can be written into spreadsheets. */
export const report = <
  Path extends string,
  Row = Record<string, any>,
  F extends Fields = Record<never, never>,
  Extra extends object = object,
  const Place extends string | undefined = undefined,
  const Paged extends Paging = true,
>(
  path: Path,
  select: (scope: ReportScope) => SQL<Row> | Promise<SQL<Row>>,
  options: ReportOptions<Row, F, Extra, Place, Paged>,
): Report<Path, Answer<Completed<Row, F>, Extra, Place, Paged>, Completed<Row, F>> =>
  scoped(path, options, async scope => {
    const { context } = scope
    const { rows: place, paged = true, fields = {}, sheet } = options
    const exported = sheet && exportedPart(context, options.partSize)
    const part = exported ?? (paged ? paging(context, options.perPage) : undefined)
    const { page, sums = {} } =
      part && !options.few
        ? await scope.summedPage(await select(scope), { ...options, counted: options.counts?.(scope) }, part)
        : { page: { data: await scope.sorted(await select(scope), options) } }
    const { data, ...found } = page
    const read = (await completeRows(context, fields, data as object[])) as Completed<Row, F>[]
    const { data: rows, ...pagination } = part && options.few ? pageOf(read, part) : { data: read, ...found }
    if (exported) return exportRows(context, typeof sheet === 'function' ? sheet(scope, rows) : sheet, rows)

    const extra = await options.extra?.(scope, read, rows, sums)
    if (paged === 'beside') return { data: rows, pagination, ...extra }
    const list = paged ? { data: rows, ...pagination } : rows
    if (place) return { [place]: list, ...extra }
    return paged && extra ? { ...list, extra } : list
  })

export interface FiguresOptions<Line extends object> extends Access {
  /** Offers a spreadsheet. `part` says which rows it must hold. */
  sheet?: (scope: ReportScope, part: Part) => Promise<{ columns: NoInfer<SheetColumn<Line>>[]; rows: Line[] }>
}

/** A report that is more than one table. It builds its answer from what the scope reads. */
export const figures = <Path extends string, Figures, Line extends object = never>(
  path: Path,
  answer: (scope: ReportScope) => Promise<Figures>,
  options: FiguresOptions<Line>,
): Report<Path, Figures, Figures extends (infer Row)[] ? Row : never> =>
  scoped(path, options, async scope => {
    const exported = options.sheet && exportedPart(scope.context)
    if (!exported) return answer(scope)
    const { columns, rows } = await options.sheet!(scope, exported)
    return exportRows(scope.context, columns, rows)
  })
