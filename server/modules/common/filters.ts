/*
 * Manages filters and the ties between them and records of other kinds, each record being named by
 * a type and an id together. Reading and replacing ties both pass through `readFilterable`, which
 * validates that pair and looks the record up for the caller before a tie is touched. Deleting a
 * filter is a separate path, which depends on the members who are limited by it.
 */
import { and, eq, inArray, isNotNull } from 'drizzle-orm'
import { done } from '../../core/answers'
import type { Context } from '../../core/context'
import { get, post } from '../../core/endpoint'
import { readInput } from '../../core/input'
import { asIds } from '../../core/query'
import { record } from '../../core/record'
import { invalid, Refusal } from '../../core/refusal'
import { resource } from '../../core/resource'
import { filled, firstOf } from '../../core/texts'
import { visibleRecord } from '../../core/visible-record'
import { shortMember } from '../team/members'
import { memberFilters, members } from '../team/tables'
import { filterables, filters } from './tables'
import { texts } from './texts'

const path = 'modules/common/resources/filters'
const filterRecord = record(filters)

interface Filterable {
  filterable_type: string
  filterable_id: number
}

/**
 * `show` passes the query and `replace` the body, so both obey the same checks. Only `replace`,
 * which goes on to write, asks for `hold`.
 */
const readFilterable = async (context: Context, given: Record<string, unknown>, hold = false) => {
  const read = await readInput(context, filterables, ['filterable_type', 'filterable_id'], given)
  const filterable = read as unknown as Filterable
  await visibleRecord(context, filterable.filterable_type, filterable.filterable_id, { hold })
  return filterable
}

/**
 * Both columns are needed, because records of different types can have the same id.
 */
const isTiedTo = ({ filterable_type, filterable_id }: Filterable) =>
  and(eq(filterables.filterable_type, filterable_type), eq(filterables.filterable_id, filterable_id))

const filtersOf = (context: Context, filterable: Filterable) =>
  filterRecord.select(
    context,
    inArray(filters.id, context.db.select({ id: filterables.filter_id }).from(filterables).where(isTiedTo(filterable))),
  )

const show = async (context: Context) => ({
  data: await filtersOf(context, await readFilterable(context, context.query)),
})

const replace = async (context: Context) => {
  const { db, body } = context
  const filterable = await readFilterable(context, body, true)
  // Duplicates must go before the counts are compared: [3, 3] would find one filter for two ids
  // and be refused as missing.
  const ids = [...new Set(asIds(body.filter_ids))]
  const found = ids.length ? await filterRecord.select(context, inArray(filters.id, ids)) : []
  // This comes before the delete, so a request with an unknown filter leaves the old ties as they
  // were.
  if (found.length < ids.length) throw invalid({ filter_ids: 'missing_record' })
  await db.delete(filterables).where(isTiedTo(filterable))
  // An empty list just unties the record. Drizzle throws when it is given no rows to insert.
  if (ids.length) await db.insert(filterables).values(ids.map(filter_id => ({ ...filterable, filter_id })))
  return done(context, 'updated', found)
}

/** Without the filter, the members who have it would see more than they are meant to. Former members just lose it. */
const remove = async (context: Context, { id }: { id: number }) => {
  const { db } = context
  const former = db.select({ id: members.id }).from(members).where(isNotNull(members.deleted_at))
  // These ties go first, so that the holders selected next are present members only.
  await db.delete(memberFilters).where(and(eq(memberFilters.filter_id, id), inArray(memberFilters.member_id, former)))
  // This is a subquery that runs as part of the select below, and thus after the delete above.
  const holders = db.select({ id: memberFilters.member_id }).from(memberFilters).where(eq(memberFilters.filter_id, id))
  const limited = (await shortMember.select(context, inArray(members.id, holders))).map(({ name }) => name)
  if (limited.length) throw new Refusal(409, filled(texts.filter_held, { names: firstOf(limited) }))
  await db.delete(filters).where(eq(filters.id, id))
}

export default [
  ...resource(path, filterRecord, {
    fields: ['name'],
    search: ['name'],
    rights: { create: 'common_create_filters', update: 'admin', delete: 'admin' },
    remove,
  }),
  get(`${path}/filterable`, show),
  post(`${path}/filterable`, replace, { can: 'admin' }),
]
