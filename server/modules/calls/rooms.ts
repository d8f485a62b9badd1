import { carriers } from '@contract/carriers'
import { and, asc, eq, gt, isNotNull, lt } from 'drizzle-orm'
import { paged, paging } from '../../core/answers'
import type { Context } from '../../core/context'
import { get, post } from '../../core/endpoint'
import { asDate } from '../../core/query'
import { invalid } from '../../core/refusal'
import { during, resource } from '../../core/resource'
import { slotLength } from './follow-ups'
import { roomRecord } from './record'
import { calls, meetingRooms } from './tables'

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

const checkDate = async (context: Context) => {
  const at = asDate(context.body.date)?.getTime()
  if (!at) throw invalid({ date: 'required' })
  const near = [gt(calls.follow_up_at, new Date(at - slotLength)), lt(calls.follow_up_at, new Date(at + slotLength))]
  return { available: !(await context.db.$count(calls, and(await inRoom(context), ...near))) }
}

export default [...rooms, get(`${path}/{id}/appointments`, appointments), post(`${path}/{id}/appointments`, checkDate)]
