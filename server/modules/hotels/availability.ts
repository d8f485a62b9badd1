/*
 * Answers which rooms can be booked, page by page, together with their rates. The query becomes
 * one condition; with two dates it also leaves out the rooms that fullRooms finds full on at least
 * one night. The rooms found go on to ratesFor, and the rates are joined back to them by position,
 * so the order of found has to hold to the end.
 */
import { isTruthy } from '@contract/values'
import { and, asc, gt, not } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { paged, paging } from '../../core/answers'
import { asDay } from '../../core/dates'
import { get } from '../../core/endpoint'
import { asList } from '../../core/query'
import { dealt, idsOf } from '../../core/record'
import { invalid } from '../../core/refusal'
import { equals } from '../../core/resource'
import { plainOf } from '../../core/search'
import { countRows } from '../../core/totals'
import { fullRooms } from './free'
import { path } from './hotels'
import { ratesFor } from './rates'
import { offersType, roomRecord, type Room } from './rooms'
import { faultsOfNights } from './stays'
import { rooms } from './tables'

export type FreeRoom = Room & { rates: Awaited<ReturnType<typeof ratesFor>> }

/** Rooms that are free for all nights. Without dates, all rooms that match. */
const search = async (context: Context) => {
  const { db, query, member } = context
  const [starts_at, ends_at] = asList(query.checkin_range).map(day => asDay(day, context))
  // One date alone counts as none: neither the nights nor the stock are checked then.
  const hasDates = starts_at && ends_at
  const errors = hasDates ? faultsOfNights({ starts_at, ends_at }) : {}
  if (Object.keys(errors).length) throw invalid(errors)
  const where = and(
    equals(rooms.hotel_id, query.hotel_id),
    equals(rooms.id, query.room_id),
    equals(rooms.category, query.room_category),
    query.room_type ? offersType(query.room_type) : undefined,
    isTruthy(query.days_ruled) ? gt(rooms.days_rule_value, 0) : undefined,
    hasDates ? and(gt(rooms.stock, 0), not(among(rooms.id, await fullRooms(context, starts_at, ends_at)))) : undefined,
  )
  const page = paging(context)
  const found = await db
    .select()
    .from(rooms)
    .where(where)
    .orderBy(asc(rooms.hotel_id), plainOf(rooms.name), asc(rooms.id))
    .limit(page.per_page)
    .offset(page.offset)
  const rates = await ratesFor(context, idsOf(found) as number[], { member_id: member?.id, until: ends_at })
  const ofRooms = dealt(
    found,
    rates.map(rate => [rate.room_id, rate]),
  )
  const data = (await roomRecord.complete(context, found)).map((room, index) => ({ ...room, rates: ofRooms[index] }))
  // A page that is not full ends the list, so the total needs no second query: 7 rooms at offset
  // 20 make 27. An empty page after the first says nothing about the total, so that is counted.
  const whole = found.length < page.per_page && (found.length > 0 || page.page === 1)
  return paged(data, whole ? page.offset + found.length : await countRows(context, rooms, where), page)
}

export const availability = get(`${path}/rooms/availability`, search)
