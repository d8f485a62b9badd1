/*
 * Turns the query of a request into one SQL condition, built by `listed`, and uses it for the
 * rows, the count and the extras, so that a total speaks of the same records as its page. `list`
 * answers with a page, a whole list or a spreadsheet, and `exportRange` puts the filters in place
 * of the query and then joins the same path in `exportPart`. Pages and spreadsheets both read
 * through `recordsIn`, which follows either the parts or one order.
 */
import { and, desc, or, type SQL } from 'drizzle-orm'
import { paged, paging } from '../answers'
import { isNumbered } from '../branch-numbers'
import { among, markOf } from '../columns'
import type { Context } from '../context'
import { chosenColumns, exportedPage, exportedRange, exportRows, refuseLongExport } from '../export'
import { asIds, asObject } from '../query'
import type { AnyRow } from '../record'
import { forbidden } from '../refusal'
import { countRows } from '../totals'
import type { Described, RowAccess } from './access'
import { equals, inWorkingBranch, isOther, matches } from './conditions'
import type { ListPart } from './options'

// Finds and sorts what a list of a resource shows, as a page or as a spreadsheet.

interface Part {
  per_page: number
  offset: number
}

/** The list of a resource, as pages and as spreadsheets. */
export const listsOf = ({ type, columns, options }: Described, { asked, markOthers }: RowAccess) => {
  const { table } = type
  const { search = [], filters = [], rights = {} } = options

  const listed = async (context: Context) => {
    const { query } = context
    // Conditions may be undefined here and below: `and` leaves those out, so a query that asks for
    // nothing is limited only by what `asked` demands.
    const conditions = [await asked(context), inWorkingBranch(context, columns.branch_id)]
    const searched = search.map(name => columns[name])
    const found = searched.length ? matches(searched, query.search) : undefined
    // A document is also found by its number together with its branch.
    const { branch_id, display_id } = columns
    const numbered = search.includes('display_id' as never) && isNumbered({ branch_id, display_id }, query.search)
    conditions.push(found && numbered ? or(found, numbered) : found)
    for (const name of filters) if (name in query) conditions.push(equals(columns[name], query[name]))
    for (const [name, where] of Object.entries(options.where ?? {}))
      if (name in query) conditions.push(await where(query[name], context))
    return and(...conditions)
  }

  const called = (options.called ?? search).map(name => columns[name])
  const orderFor = (context: Context) => {
    const { search: typed } = context.query
    const usual = (typeof options.order === 'function' ? options.order(context) : options.order) ?? [desc(columns.id)]
    // False sorts before true, so exact matches come first and the usual order decides among the
    // rest.
    return typed ? [isOther(called, typed), ...usual] : usual
  }

  const rowsIn = ({ db }: Context, where: SQL | undefined, order: SQL[], { per_page, offset }: Part) =>
    db
      .select()
      .from(table)
      .where(where)
      .orderBy(...order)
      .limit(per_page)
      .offset(offset)

  // Fills one page across parts that follow each other. With 20 per page, offset 30 and a first
  // part of 25 rows, that part yields nothing, the offset shrinks to 5, and the second part gives
  // its rows 6 to 25.
  const rowsOfParts = async (context: Context, where: SQL | undefined, parts: ListPart[], page: Part) => {
    const rows: AnyRow[] = []
    let { offset } = page
    for (const part of parts) {
      const own = and(where, part.where)
      const found = await rowsIn(context, own, part.order, { per_page: page.per_page - rows.length, offset })
      rows.push(...found)
      if (rows.length === page.per_page) break
      // Rows found mean that the offset is used up, so the next part starts at its beginning. The
      // count is needed only when the offset skipped the whole part.
      offset = found.length || !offset ? 0 : offset - (await countRows(context, table, own))
    }
    return rows
  }

  const recordsIn = async (context: Context, where: SQL | undefined, page: Part) => {
    const parts = options.parts?.(context)
    const rows = parts
      ? await rowsOfParts(context, where, parts, page)
      : await rowsIn(context, where, orderFor(context), page)
    return markOthers(context, await type.complete(context, rows))
  }

  const exportPart = async (context: Context, part: Part, chosen?: unknown) => {
    if (rights.export && !context.can(...[rights.export].flat())) throw forbidden()
    const where = await listed(context)
    // Counts before any row is read, so a refused export costs no more than the count.
    if (context.query.exportable) refuseLongExport(await countRows(context, table, where))
    const sheet = typeof options.sheet === 'function' ? await options.sheet(context) : (options.sheet ?? [])
    // The column's own settings are spread last, so a sheet can override what is derived from the
    // table.
    const described = chosenColumns(sheet, chosen).map(column => ({
      ...(columns[column.key]?.getSQLType() === 'numeric(18, 4)' && { amount: true }),
      ...(columns[column.key]?.enumValues?.length && { states: true }),
      ...(columns[column.key] && markOf(columns[column.key]).kind === 'noon' && { day: true }),
      ...column,
    }))
    return exportRows(context, described, await recordsIn(context, where, part))
  }

  const exportRange = (context: Context) => {
    const asked = { ...context.query, ...context.body }
    // `listed` and `orderFor` read `context.query`, so the filters have to take its place. Fields
    // of the body win over those of the address.
    return exportPart({ ...context, query: asObject(asked.filters) }, exportedRange(asked), asked.columns)
  }

  const list = async (context: Context) => {
    const exported = options.sheet && exportedPage(context)
    if (exported) return exportPart(context, exported)
    // A filter that already has a value asks for the records that it names.
    const named = context.query.record_ids
    const where = and(await listed(context), named === undefined ? undefined : among(columns.id, asIds(named)))
    // Only an explicit false turns pages off. Such a list is read by `type.select` in one order,
    // without `parts`.
    if ((typeof options.paged === 'function' ? options.paged(context) : options.paged) === false) {
      const extra = await options.extra?.(context, where)
      const data = await markOthers(context, await type.select(context, where, orderFor(context)))
      return { data, ...(extra !== undefined && { extra }) }
    }
    const page = paging(context, options.perPage)
    const records = await recordsIn(context, where, page)
    // A page that is not full is the last one, so its total needs no count: offset 40 with 7
    // records gives 47. An empty later page may lie beyond the end, so it is counted, as is a full
    // one.
    const whole = records.length < page.per_page && (records.length > 0 || page.page === 1)
    const total = whole ? page.offset + records.length : await countRows(context, table, where)
    return paged(records, total, page, await options.extra?.(context, where))
  }

  return { listed, list, exportRange }
}
