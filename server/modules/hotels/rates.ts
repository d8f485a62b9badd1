/*
 * Keeps the rates of hotel rooms for periods, and the prices that teams get on them. Rates are
 * created singly through the resource or for many rooms at once, and both ways share the same
 * checks of amounts, dates and room types. Prices hang below a rate: their handlers first resolve
 * the rate from the path and then touch only prices of that rate. For a stay, ratesFor reads the
 * rates of the given rooms and adds to each the lowest price open to the member's teams.
 */
import { carriers } from '@contract/carriers'
import { mostBulkRooms } from '@contract/hotels'
import { and, asc, desc, eq, gte, lte, sql } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { done, paged, paging } from '../../core/answers'
import { asDay } from '../../core/dates'
import { del, get, post } from '../../core/endpoint'
import { raise } from '../../core/events'
import { readInput } from '../../core/input'
import { asId, asIds, asList } from '../../core/query'
import { idsOf, linked, only, record, tie, type RecordFrom } from '../../core/record'
import { faultsOfNegatives, invalid, notFound, type FieldErrors } from '../../core/refusal'
import { during, equals, resource } from '../../core/resource'
import { insertAll, raiseCreated } from '../../core/rows'
import { filled } from '../../core/texts'
import { teams } from '../team/tables'
import { hotelsPath, ofHotel, pathHotel } from './hotels'
import { ratePrices, ratePriceTeams, roomRates, rooms, type RateRow } from './tables'
import { texts } from './texts'

const ratesPath = `${hotelsPath}/{hotel_id}/room-rates`

const rateRecord = record(roomRates)
export type RoomRate = RecordFrom<typeof rateRecord> & { price?: { amount: number } | null }

/** Finds records whose period overlaps a range of days. */
export const overlapping = (first: PgColumn, last: PgColumn) => (range: unknown, context: Context) => {
  // Both ends count: the range 10 to 20 finds a rate for 5 to 10 and one for 20 to 25, but not one
  // for 1 to 9. An empty bound leaves its side open.
  const [from, to] = asList(range).map(day => asDay(day, context))
  return and(from ? gte(last, from) : undefined, to ? lte(first, to) : undefined)
}

/**
 * Gives undefined unless the room exists and belongs to that hotel, so callers need no separate
 * check of ownership. A missing id is compared as 0 instead of dropping the condition.
 */
export const roomOfHotel = async ({ db }: Context, room_id: number | undefined, hotel_id: number | undefined) => {
  const own = and(eq(rooms.id, room_id ?? 0), eq(rooms.hotel_id, hotel_id ?? 0))
  return (await db.select().from(rooms).where(own))[0]
}

const prices = ['retail_price', 'wholesale_price', 'group_price'] as const

/**
 * Equal dates pass, so a rate may cover a single day.
 */
const faultsOfRate = (rate: Partial<RateRow>): FieldErrors => ({
  ...faultsOfNegatives(rate, [...prices]),
  ...(rate.starts_at! > rate.ends_at! && { ends_at: 'before_start' }),
})

const rateResource = resource(ratesPath, rateRecord, {
  carriers: carriers.hotels,
  fields: ['room_id', 'room_type', 'starts_at', 'ends_at', ...prices],
  filters: ['room_id', 'room_type'],
  where: {
    // Looks at the first day only, whereas period also finds rates that began before the range.
    date_range: (range, context) => during(roomRates.starts_at, range, context),
    period: overlapping(roomRates.starts_at, roomRates.ends_at),
  },
  scope: ofHotel(roomRates.hotel_id),
  order: [desc(roomRates.starts_at), desc(roomRates.id)],
  async complete(context, values, before) {
    // Set from the path on creation only, so a change keeps the rate in its hotel. The check below
    // relies on hotel_id to find the room.
    if (!before) values.hotel_id = (await pathHotel(context)).id
  },
  async check(context, values, before): Promise<FieldErrors> {
    // A change may send only some fields, so the rules are applied to the merged row: a new
    // ends_at alone is still compared with the stored starts_at.
    const rate = { ...before, ...values }
    const room = await roomOfHotel(context, rate.room_id, rate.hotel_id)
    // Returns early because the check of the room type needs the room.
    if (!room) return { room_id: texts.other_hotel }
    return { ...faultsOfRate(rate), ...(!room.type.includes(rate.room_type!) && { room_type: texts.other_type }) }
  },
})

/**
 * For a range, the first two ids are inclusive bounds: 12 and 15 choose those rooms from 12 to 15
 * that belong to this hotel. No ids are returned then, since gaps in a range are no fault, while
 * each id of a list must be found.
 */
const chosenRooms = (context: Context, hotel_id: number) => {
  const { type, room_ids } = context.body
  const ids = asIds(room_ids)
  const ofTheHotel = eq(rooms.hotel_id, hotel_id)
  if (type !== 'range') return { ids, where: and(ofTheHotel, among(rooms.id, ids)) }
  const [first, last] = ids
  return { where: and(ofTheHotel, gte(rooms.id, asId(first) ?? 0), lte(rooms.id, asId(last) ?? 0)) }
}

/** Creates the same rate for many rooms: for all of them or for none. */
const createBulk = async (context: Context) => {
  const { id: hotel_id } = await pathHotel(context)
  const names = ['room_type', 'starts_at', 'ends_at', ...prices]
  const values = (await readInput(context, roomRates, names, context.body)) as typeof roomRates.$inferInsert
  const errors = faultsOfRate(values)
  const { ids, where } = chosenRooms(context, hotel_id)
  // Reading one room beyond the limit is enough to notice that there are too many.
  const chosen = await context.db
    .select()
    .from(rooms)
    .where(where)
    .orderBy(rooms.id)
    .limit(mostBulkRooms + 1)
  // Distinct ids are counted, so 3, 3, 4 is satisfied by two rooms.
  if (!chosen.length || (ids && new Set(ids).size > chosen.length)) errors.room_ids = texts.rooms_of_hotel
  // Must follow the check above: a list over the limit also finds fewer rooms than it names,
  // because the query is cut off, and this message then replaces the misleading one. Repeated ids
  // count towards the limit here.
  if (Math.max(chosen.length, ids?.length ?? 0) > mostBulkRooms)
    errors.room_ids = filled(texts.too_many_rooms, { count: mostBulkRooms })
  if (chosen.some(room => !room.type.includes(values.room_type!))) errors.room_type = texts.other_type
  // All faults are collected first, and nothing has been inserted yet when they are thrown.
  if (Object.keys(errors).length) throw invalid(errors)
  const made = await insertAll(
    context,
    roomRates,
    chosen.map(({ id }) => ({ ...values, hotel_id, room_id: id })),
  )
  await raiseCreated(context, rateRecord, made)
  return done(context, 'created', await rateRecord.complete(context, made))
}

const priceRecord = record(ratePrices, {
  teams: linked(ratePriceTeams, 'price_id', 'team_id', () => only(record(teams), ['id', 'name', 'parent_id'])),
})
export type RoomRatePrice = RecordFrom<typeof priceRecord>

const pathRate = (context: Context) => rateResource.row(context, context.params.rate_id)

const listPrices = async (context: Context) => {
  const own = eq(ratePrices.rate_id, (await pathRate(context)).id)
  const page = paging(context)
  const { db } = context
  const rows = await db
    .select()
    .from(ratePrices)
    .where(own)
    .orderBy(desc(ratePrices.id))
    .limit(page.per_page)
    .offset(page.offset)
  return paged(await priceRecord.complete(context, rows), await db.$count(ratePrices, own), page)
}

/**
 * A price of another rate counts as not found. The row stays locked until the surrounding
 * transaction ends, so that concurrent changes of it wait.
 */
const ownPrice = async (context: Context, rate_id: number, id: unknown) => {
  const own = and(eq(ratePrices.rate_id, rate_id), eq(ratePrices.id, asId(id) ?? 0))
  const [price] = await context.db.select().from(ratePrices).where(own).for('update')
  if (!price) throw notFound()
  return price
}

/** With an id, an existing price is changed. */
const savePrice = async (context: Context) => {
  const { db, body } = context
  const { id: rate_id } = await pathRate(context)
  const { amount } = (await readInput(context, ratePrices, ['amount'], body)) as { amount: number }
  const before = body.id ? await ownPrice(context, rate_id, body.id) : undefined
  if (amount < 0) throw invalid({ amount: 'not_negative' })
  const [row] = before
    ? await db.update(ratePrices).set({ amount }).where(eq(ratePrices.id, before.id)).returning()
    : await db.insert(ratePrices).values({ rate_id, amount }).returning()
  const wanted = asIds(body.team_ids)
  const known = await db.select({ id: teams.id }).from(teams).where(among(teams.id, wanted))
  // Repeated ids do no harm: 5, 5, 7 needs two known teams. If 7 is unknown, one is fewer than two
  // and the request is refused.
  if (known.length < new Set(wanted).size) throw invalid({ team_ids: 'missing_record' })
  // Needs the id of the saved row, and runs before the record is completed so that the answer
  // shows the teams as they are now.
  const changes = await tie(
    context,
    ratePriceTeams,
    { price_id: row.id },
    'team_id',
    known.map(({ id }) => id),
  )
  const [saved] = await priceRecord.complete(context, [row])
  const name = before ? 'updated' : 'created'
  await raise(context, { name, table: ratePrices, record: saved, before, after: row, changes })
  return done(context, name, saved)
}

const removePrice = async (context: Context) => {
  // The price is read before it is deleted, because the event still has to carry it.
  const price = await ownPrice(context, (await pathRate(context)).id, context.params.id)
  await context.db.delete(ratePrices).where(eq(ratePrices.id, price.id))
  await raise(context, { name: 'deleted', table: ratePrices, record: price })
  return done(context, 'deleted')
}

export const rateEndpoints = [
  ...rateResource,
  post(`${ratesPath}/bulk`, createBulk, carriers.hotels),
  get(`${ratesPath}/{rate_id}/prices`, listPrices),
  post(`${ratesPath}/{rate_id}/prices`, savePrice, carriers.hotels),
  del(`${ratesPath}/{rate_id}/prices/{id}`, removePrice, carriers.hotels),
]

/** The teams of a member and all teams above them, because a price for a team also applies to the teams below it. */
const teamsOf = (member: number) => sql`(
  with recursive own as (
    select team_id as id from team_members where member_id = ${member}::int
    union
    select teams.parent_id from teams join own on teams.id = own.id where teams.parent_id is not null
  )
  select id from own)`

/**
 * The rates for a stay, in the order in which they apply. Each has the lowest price that any of the member's teams has.
 */
export const ratesFor = async (
  context: Context,
  room_ids: number[],
  { member_id, until, since, type }: { member_id?: number | null; until?: string; since?: string; type?: unknown },
): Promise<(RateRow & { price: { amount: number } | null })[]> => {
  const { db } = context
  // Both limits are inclusive, and one that is missing does not narrow the search. The id settles
  // the order of rates that start on the same day.
  const rates = await db
    .select()
    .from(roomRates)
    .where(
      and(
        among(roomRates.room_id, room_ids),
        until ? lte(roomRates.starts_at, until) : undefined,
        since ? gte(roomRates.ends_at, since) : undefined,
        equals(roomRates.room_type, type),
      ),
    )
    .orderBy(asc(roomRates.starts_at), asc(roomRates.id))
  if (!rates.length || !member_id) return rates.map(rate => ({ ...rate, price: null }))
  // A price tied to no team drops out through the inner join. With 80 for the member's own team
  // and 70 for a team above it, the rate gets 70.
  const ofTeams = await db
    .select({ rate_id: ratePrices.rate_id, amount: sql<number>`min(${ratePrices.amount})`.mapWith(Number) })
    .from(ratePrices)
    .innerJoin(ratePriceTeams, eq(ratePriceTeams.price_id, ratePrices.id))
    .where(and(among(ratePrices.rate_id, idsOf(rates)), sql`${ratePriceTeams.team_id} in ${teamsOf(member_id)}`))
    .groupBy(ratePrices.rate_id)
  const amounts = new Map(ofTeams.map(({ rate_id, amount }) => [rate_id, amount]))
  // Asking has() instead of testing the amount keeps a price of 0 apart from no price, which is
  // null.
  return rates.map(rate => ({ ...rate, price: amounts.has(rate.id) ? { amount: amounts.get(rate.id)! } : null }))
}
