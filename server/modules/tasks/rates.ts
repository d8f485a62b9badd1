/*
 * Manages which members belong to the task app and their hourly rates. To the outside an entry
 * looks like the member himself: paths and ids use the member's id, while the row's own id is
 * found in `tm`. Listing and updating come from the shared resource; reading one, adding and
 * removing are written here, because an entry is never deleted but marked with `removed_at`.
 */
import { and, asc, eq, isNull, sql } from 'drizzle-orm'
import { done } from '../../core/answers'
import type { Context } from '../../core/context'
import { del, get, post } from '../../core/endpoint'
import { raise } from '../../core/events'
import { readInput } from '../../core/input'
import { asId } from '../../core/query'
import { one, record, shownOnlyWithout, type RecordFrom } from '../../core/record'
import { invalid, notFound } from '../../core/refusal'
import { resource } from '../../core/resource'
import { raiseCreated } from '../../core/rows'
import { shortMember } from '../team/members'
import { defineMemberRelation } from '../team/staff'
import { members } from '../team/tables'
import { faultOfMembers } from './people'
import { rates } from './tables'

const path = 'modules/tm/members'
const change = { can: 'tm_modify_members_info' } as const

/**
 * Defines which entries count as present: not removed, and of a member who is not deleted. The
 * list and `ofMember` share it, so a removed entry is missing from both.
 */
const listed = and(
  isNull(rates.removed_at),
  sql`${rates.member_id} in (select ${members.id} from ${members} where ${members.deleted_at} is null)`,
)!

defineMemberRelation(
  'tm',
  sql`${members.id} in (select ${rates.member_id} from ${rates} where ${isNull(rates.removed_at)})`,
)

type Row = typeof rates.$inferSelect

/** A row of the list is the member himself. His hourly rate is in `tm`. */
const rateRecord = record(rates, {
  user: async (context: Context, rows: Row[]) =>
    (await one('member_id', () => shortMember)(context, rows)).map(member => member?.user),
  // Reads `user` from the records in the third argument, not from the rows. Without a user the
  // name is an empty text.
  name: (_: Context, _rows: Row[], records: { user?: { name: string } }[]) =>
    records.map(({ user }): string => user?.name ?? ''),
  tm: (_: Context, rows: Row[]) => rows.map(({ id, member_id, hourly_rate }) => ({ id, member_id, hourly_rate })),
  is_of_others: shownOnlyWithout('tm_modify_members_info'),
  // Replaces the row's own id. Code that needs the key of the table must take it from the row or
  // from `tm.id`, as `remove` does with `row.id`.
  id: (_: Context, rows: Row[]) => rows.map(({ member_id }) => member_id),
})

export type MemberRate = RecordFrom<typeof rateRecord>

const listedRates = resource(path, rateRecord, {
  methods: ['list', 'update'],
  fields: ['hourly_rate'],
  scope: () => listed,
  rights: { view: 'tm_view_members_info', update: change.can },
  order: [asc(rates.id)],
  earnings: ({ member }) => eq(rates.member_id, member!.id),
  // Undefined means that the rate was not sent and passes. Null is `required`, -1 is
  // `not_negative`, and 0 is allowed.
  check: (_context, { hourly_rate }) => {
    if (hourly_rate === null) return { hourly_rate: 'required' }
    if (hourly_rate !== undefined && hourly_rate < 0) return { hourly_rate: 'not_negative' }
  },
})

/**
 * Loads the entry for the member in the path, or throws not found if there is none in the list.
 */
const ofMember = async ({ db, params }: Context) => {
  const [row] = await db
    .select()
    .from(rates)
    .where(and(listed, eq(rates.member_id, asId(params.member_id) ?? 0)))
  if (!row) throw notFound()
  return row
}

const complete = async (context: Context, row: Row) => (await rateRecord.complete(context, [row]))[0]

/** Each member has only one entry. Somebody who is added again gets his earlier rate. */
const add = async (context: Context) => {
  const { member_id } = await readInput(context, rates, ['member_id'], context.body)
  // No member is passed as known, so the one named is tested even if he already has an entry.
  const fault = await faultOfMembers(context, 'member_id', [])
  if (Object.keys(fault).length) throw invalid(fault)
  // If the member has an entry, the insert turns into an update that clears `removed_at` and
  // leaves `hourly_rate` out. Somebody removed with a rate of 50 comes back with 50. Adding a
  // member who is still listed also succeeds and changes no rate.
  const [row] = await context.db
    .insert(rates)
    .values({ member_id: Number(member_id) })
    .onConflictDoUpdate({ target: [rates.tenant_id, rates.member_id], set: { removed_at: null } })
    .returning()
  const [added] = await raiseCreated(context, rateRecord, [row])
  return done(context, 'created', added)
}

const remove = async (context: Context) => {
  const row = await ofMember(context)
  // The row has to stay, because `add` finds the earlier rate in it.
  await context.db.update(rates).set({ removed_at: new Date() }).where(eq(rates.id, row.id))
  // The event carries the entry as it was read before the update, so its `removed_at` is still
  // empty.
  await raise(context, { name: 'deleted', table: rates, record: await complete(context, row) })
  return done(context, 'deleted')
}

export default [
  ...listedRates.served({ updateField: false }),
  get(`${path}/{member_id}`, async context => ({ data: await complete(context, await ofMember(context)) }), {
    can: 'tm_view_members_info',
  }),
  post(path, add, change),
  del(`${path}/{member_id}`, remove, change),
]
