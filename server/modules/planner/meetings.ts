/*
 * Serves meetings and the members who take part in them. Requests about participants look up the
 * meeting of their path through `all.row` and stay within it. Members enter, mark and remove
 * themselves, while doing so for others takes the same right as creating a meeting. Changes are
 * raised as events, so that others can follow them.
 */
import { and, asc, desc, eq, sql } from 'drizzle-orm'
import { kindOf } from '../../core/columns'
import type { Context } from '../../core/context'
import { done } from '../../core/answers'
import { del, post } from '../../core/endpoint'
import { raise } from '../../core/events'
import { readInput } from '../../core/input'
import { asId } from '../../core/query'
import { one, record, type RecordFrom } from '../../core/record'
import { forbidden, notFound } from '../../core/refusal'
import { resource } from '../../core/resource'
import { raiseCreated, raiseUpdated, updateRow } from '../../core/rows'
import { handsOver } from '../team/handover'
import { shortMember } from '../team/members'
import { meetings, participants } from './tables'

const path = 'modules/common/meetings'
const app = 'opsi'
const right = 'common_meetings_create'

const meetingRecord = record(meetings, {
  details: (_, rows: (typeof meetings.$inferSelect)[]) =>
    rows.map(({ description, results }) => ({ description, results })),
  model_name: (_, rows) => rows.map(() => kindOf(meetings)),
})

export type PlannedMeeting = RecordFrom<typeof meetingRecord>

const all = resource(path, meetingRecord, {
  app,
  fields: ['title', 'status', 'starts_at', 'description', 'results'],
  search: ['title'],
  rights: { create: right, update: right, delete: right },
  hasReaders: true,
  order: [desc(meetings.starts_at), desc(meetings.id)],
})

const participantRecord = record(participants, { member: one('member_id', () => shortMember) })

/** The colleague comes to the meetings that are still to be held. */
handsOver(participants.member_id, async ({ db }, from, to) => {
  // Where the member has attended, or the meeting is in another state, the row stays with him.
  const open = sql`member_id = ${from} and attended_at is null
    and meeting_id in (select id from ${meetings} where status in ('pending', 'rescheduled'))`
  // The insert must come first, because it reads the rows that the delete then removes. If the
  // colleague already takes part, his own row stays and the old one is just deleted.
  await db.execute(sql`
    insert into ${participants} (meeting_id, member_id) select meeting_id, ${to}::int from ${participants} where ${open}
    on conflict do nothing`)
  await db.execute(sql`delete from ${participants} where ${open}`)
})

export type MeetingParticipant = RecordFrom<typeof participantRecord>

const ofMeeting = async (context: Context) =>
  eq(participants.meeting_id, (await all.row(context, context.params.meeting_id)).id)

/**
 * Participants can only be read through this resource. Adding, marking and removing have their own
 * functions below, with the check for whose row it is.
 */
const listed = resource(`${path}/{meeting_id}/participants`, participantRecord, {
  app,
  methods: ['list', 'get'],
  fields: [],
  scope: ofMeeting,
  order: [asc(participants.id)],
})

const withId = async (context: Context, id: unknown) => {
  // An id that cannot be read becomes 0, so the search still compares numbers and ends as not
  // found.
  const own = and(await ofMeeting(context), eq(participants.id, asId(id) ?? 0))
  // The lock lasts until the transaction ends, so a second mark of the same row waits and then
  // starts from the saved times.
  const [row] = await context.db.select().from(participants).where(own).for('update')
  if (!row) throw notFound()
  return row
}

/** Everybody enters and marks himself; for others that takes the right. */
const checkHand = ({ can, member }: Context, member_id: unknown) => {
  if (member_id !== member!.id && !can(right)) throw forbidden()
}

/** Members who already take part stay unchanged. */
const add = async (context: Context) => {
  const { id: meeting_id } = await all.row(context, context.params.meeting_id)
  const member_id = Number((await readInput(context, participants, ['member_id'], context.body)).member_id)
  checkHand(context, member_id)
  // A conflict returns no row, so an empty `made` means that the member already takes part. His
  // row is then read and answered without an event.
  const [made] = await context.db
    .insert(participants)
    .values({ meeting_id, member_id })
    .onConflictDoNothing()
    .returning()
  if (made) return done(context, 'created', (await raiseCreated(context, participantRecord, [made]))[0])
  const own = and(eq(participants.meeting_id, meeting_id), eq(participants.member_id, member_id))
  const known = await participantRecord.select(context, own)
  return done(context, 'updated', known[0])
}

/** The page sends the row as it was loaded, perhaps long ago. So empty times in it do not clear stored ones. */
const mark = async (context: Context) => {
  const before = await withId(context, context.body.id)
  checkHand(context, before.member_id)
  const times = await readInput(context, participants, ['attended_at', 'left_at'], context.body)
  // If `attended_at` is empty and `left_at` has a time, only `left_at` is written.
  const given = Object.fromEntries(Object.entries(times).filter(([, time]) => time))
  // Without any time nothing is written. The row is passed as both its old and its new state,
  // which still yields a record for the answer.
  const [saved] = Object.keys(given).length
    ? [await updateRow(context, participantRecord, before, given)]
    : await raiseUpdated(context, participantRecord, [[before, before]])
  return done(context, 'updated', saved)
}

const remove = async (context: Context) => {
  // The id in the path is text and must be converted first: "7" is not strictly equal to 7, so
  // members could not remove themselves.
  checkHand(context, asId(context.params.member_id))
  const own = and(await ofMeeting(context), eq(participants.member_id, asId(context.params.member_id) ?? 0))
  const [row] = await context.db.delete(participants).where(own).returning()
  if (!row) throw notFound()
  await raise(context, { name: 'deleted', table: participants, record: row })
  return done(context, 'deleted')
}

/**
 * One path takes both kinds of post: a body with an `id` marks that participant, and one without
 * adds a member.
 */
export default [
  ...all,
  ...listed,
  post(`${path}/{meeting_id}/participants`, context => (context.body.id ? mark : add)(context), { app }),
  del(`${path}/{meeting_id}/participants/{member_id}`, remove, { app }),
]
