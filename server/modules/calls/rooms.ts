import { carriers } from '@contract/carriers'
import { and, asc, eq, gt, isNotNull, lt, ne } from 'drizzle-orm'
import { paged, paging } from '../../core/answers'
import { takeTurns, type Context } from '../../core/context'
import { now } from '../../core/dates'
import { get, post } from '../../core/endpoint'
import { asDate, asId } from '../../core/query'
import { invalid, Refusal, type FieldErrors } from '../../core/refusal'
import { differ, during, resource } from '../../core/resource'
import { slotLength } from './follow-ups'
import { roomRecord } from './record'
import { calls, meetingRooms, type CallRow } from './tables'
import { texts } from './texts'

const path = 'modules/crm/meetings/rooms'

const rooms = resource(path, roomRecord, {
  fields: ['name', 'enabled'],
  carriers: carriers.meeting_rooms,
  search: ['name'],
  filters: ['enabled'],
  where: { date_range: (range, context) => during(meetingRooms.created_at, range, context) },
})

const inRoom = async (context: Context) =>
  and(eq(calls.meeting_room_id, (await rooms.row(context, context.params.id)).id), isNotNull(calls.follow_up_at))

/** Everybody may see when a room is taken, but not by whom. */
const appointments = async (context: Context) => {
  const found = and(await inRoom(context), during(calls.follow_up_at, context.query.date_range, context))
  const page = paging(context)
  const taken = await context.db
    .select({ id: calls.id, date: calls.follow_up_at })
    .from(calls)
    .where(found)
    .orderBy(asc(calls.follow_up_at), asc(calls.id))
    .limit(page.per_page)
    .offset(page.offset)
  const rows = taken.map(({ id, date }) => ({ id, date, ends_at: new Date(date!.getTime() + slotLength) }))
  return paged(rows, await context.db.$count(calls, found), page)
}

/** Whether another customer is met there at that time. A meeting that was put off or held leaves the room free. */
const isTaken = async ({ db }: Context, room: number, at: Date, customer_id?: number) => {
  const [from, to] = [-slotLength, slotLength].map(away => new Date(at.getTime() + away))
  const due = calls.open_follow_up_at
  const others = customer_id ? ne(calls.customer_id, customer_id) : undefined
  return (await db.$count(calls, and(eq(calls.meeting_room_id, room), gt(due, from), lt(due, to), others))) > 0
}

const checkDate = async (context: Context) => {
  const at = asDate(context.body.date)
  if (!at) throw invalid({ date: 'required' })
  const { id } = await rooms.row(context, context.params.id)
  return { available: !(await isTaken(context, id, at, asId(context.body.customer_id))) }
}

/** For the `check` of a call: a room takes one meeting at a time. */
export const faultOfRoom = async (
  context: Context,
  call: CallRow,
  before?: CallRow,
): Promise<FieldErrors | undefined> => {
  const { meeting_room_id: room, follow_up_at: at, customer_id } = call
  if (!room || !at || !differ(call, before, 'meeting_room_id', 'follow_up_at')) return
  await takeTurns(context, `meeting room ${room}`)
  if (await isTaken(context, room, at, customer_id)) return { meeting_room_id: texts.room_taken }
}

/**
 * A meeting that was put off is due again when the action that did so is deleted or changed. Meanwhile somebody else may
 * have taken its room.
 */
export const refuseTakenRooms = async (context: Context, due: CallRow[]) => {
  for (const { meeting_room_id: room, open_follow_up_at: at, customer_id } of due) {
    if (!room || !at || at < now(context)) continue
    await takeTurns(context, `meeting room ${room}`)
    if (await isTaken(context, room, at, customer_id)) throw new Refusal(409, texts.room_taken_since)
  }
}

export default [...rooms, get(`${path}/{id}/appointments`, appointments), post(`${path}/{id}/appointments`, checkDate)]
