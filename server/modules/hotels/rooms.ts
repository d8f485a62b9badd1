/*
 * Describes rooms to the API, keeps their derived fields in step and copies a room under new
 * names. A stored room passes through completeRoom, which puts types and beds into their stored
 * form, while faultsOfRoom names the fields that are wrong. Copying goes down the tree of rooms,
 * rates, team prices and teams, because the rows of each level need the new ids of the level
 * above. The short record and the condition on booked types serve code that deals with rooms from
 * outside.
 */
import { carriers } from '@contract/carriers'
import { bedKinds, mostBeds, mostCopies, roomTypes, type Bed } from '@contract/hotels'
import { exactSum } from '@contract/values'
import { asc, eq, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { done } from '../../core/answers'
import { post } from '../../core/endpoint'
import { asList, asText } from '../../core/query'
import { dealt, idsOf, one, only, record, type RecordFrom } from '../../core/record'
import { faultsOfNegatives, invalid, type FieldErrors } from '../../core/refusal'
import { matches, resource } from '../../core/resource'
import { insertAll, raiseCreated } from '../../core/rows'
import { plainOf } from '../../core/search'
import { filled } from '../../core/texts'
import { refuseTooFew } from './free'
import { hotelsPath, ofHotel, pathHotel, shortHotel } from './hotels'
import { ratePrices, ratePriceTeams, roomRates, rooms, type RoomRow } from './tables'
import { texts } from './texts'

export const roomRecord = record(rooms, { hotel: one('hotel_id', () => shortHotel) })
export type Room = RecordFrom<typeof roomRecord>

export const shortRoom = only(record(rooms), [
  'id',
  'hotel_id',
  'name',
  'category',
  'type',
  'stock',
  'adults_number',
  'children_number',
])

/**
 * Whole numbers from 0 to 999. The type is tested first, so text such as "2" is refused and not
 * converted.
 */
const isCount = (value: unknown) => Number.isInteger(value) && (value as number) >= 0 && (value as number) < 1000

const isBed = (bed: Partial<Bed> | null) => bedKinds.includes(bed?.name as 'big') && isCount(bed?.count)

/**
 * Gives one entry for each wrong field and an empty object for a good room. Missing fields pass,
 * so a partial room can be tested. An empty type list is "required"; it cannot also be "wrong",
 * since it holds no unknown name.
 */
const faultsOfRoom = (room: Partial<RoomRow>): FieldErrors => {
  const { type, beds = [], days_rule_value } = room
  return {
    ...faultsOfNegatives(room, [
      'stock',
      'living_room_num',
      'bathroom_num',
      'size',
      'children_number',
      'base_price',
      'group_price',
    ]),
    ...((room.adults_number ?? 1) < 1 && { adults_number: 'above_zero' as const }),
    ...((days_rule_value ?? 0) < 0 && { days_rule_value: 'not_negative' as const }),
    ...(type && !type.length && { type: 'required' as const }),
    ...(type?.some(name => !roomTypes.includes(name)) && { type: 'wrong' as const }),
    ...((beds.length > mostBeds || !beds.every(isBed)) && { beds: 'wrong' as const }),
  }
}

/** Keeps the room's types in the order in which they are offered. */
const completeRoom = (room: Partial<RoomRow>) => {
  // Runs only if all names are known, so that an unknown name stays in the list for faultsOfRoom
  // to report. Filtering the offered types also drops a name that was sent twice.
  if (room.type?.every(name => roomTypes.includes(name)))
    room.type = roomTypes.filter(name => room.type!.includes(name))
  if (room.beds?.every(isBed)) {
    // Keeps just the two known keys, so nothing else a client puts into a bed is stored.
    room.beds = room.beds.map(({ name, count }) => ({ name, count }))
    // Derived from the beds: 1 big bed and 2 of another kind give 3. It is missing from roomFields
    // because clients do not set it.
    room.bed_num = exactSum(room.beds.map(({ count }) => count))
  }
}

const roomFields = [
  'name',
  'category',
  'stock',
  'type',
  'beds',
  'living_room_num',
  'bathroom_num',
  'smoking',
  'size',
  'size_in_meters',
  'adults_number',
  'children_number',
  'base_price',
  'group_price',
  'days_rule_value',
  'days_rule_date',
] as const

export const roomResource = resource(`${hotelsPath}/{hotel_id}/rooms`, roomRecord, {
  carriers: carriers.hotels,
  fields: roomFields,
  search: ['name'],
  where: { name: text => matches([rooms.name], text) },
  scope: ofHotel(rooms.hotel_id),
  order: [plainOf(rooms.name), asc(rooms.id)],
  async complete(context, values, before) {
    // A new room belongs to the hotel in the path. An edit leaves the hotel as it was.
    if (!before) values.hotel_id = (await pathHotel(context)).id
    completeRoom(values)
  },
  check: (_context, values) => faultsOfRoom(values),
  async saved(context, row, _body, before) {
    // Fewer rooms in stock may no longer cover what is booked. A higher or equal stock needs no
    // such test.
    if (before && row.stock < before.stock) await refuseTooFew(context, row.id)
  },
})

/** The names of the copies: the listed names, or the room's own name with numbers. */
const copyNames = ({ body }: Context, room: RoomRow) => {
  // If a range is sent, it decides and the listed names are ignored.
  const names = asList(body.names_array).map(asText)
  const [first, last] = asList(body.range).map(Number)
  const isRange = Number.isInteger(first) && Number.isInteger(last) && first >= 1
  // Both ends count, so 3 to 5 gives three copies, numbered 3, 4 and 5. A range that runs
  // backwards gives 0 or less, and one with a fraction or a start below 1 gives 0; both are
  // refused below.
  const count = body.range === undefined ? names.length : isRange ? last - first + 1 : 0
  if (!(count >= 1 && count <= mostCopies))
    throw invalid({
      [body.range === undefined ? 'names_array' : 'range']: filled(texts.one_to_fifty, { count: mostCopies }),
    })
  if (body.range === undefined) {
    if (names.some(name => !name)) throw invalid({ names_array: 'required' })
    return names
  }
  return Array.from({ length: count }, (_, index) => `${room.name} ${first + index}`)
}

/**
 * Drops what belongs to the source row alone, so that a copy does not repeat its id or its times.
 */
const copyOf = <Row extends { id: number; created_at: Date; updated_at: Date; tenant_id: number }>({
  id: _id,
  created_at: _created,
  updated_at: _updated,
  tenant_id: _tenant,
  ...values
}: Row) => values

/** Copies a room with its rates and the prices for teams. */
const duplicate = async (context: Context) => {
  const { db } = context
  const room = await roomResource.row(context, context.params.id)
  const names = copyNames(context, room)
  const copies = await insertAll(
    context,
    rooms,
    names.map(name => ({ ...copyOf(room), name })),
  )

  const rates = await db.select().from(roomRates).where(eq(roomRates.room_id, room.id)).orderBy(roomRates.id)
  // All rates of the first copy come first, then all rates of the second. The modulo below depends
  // on this order and on insertAll returning rows in the order given.
  const newRates = await insertAll(
    context,
    roomRates,
    copies.flatMap(({ id }) => rates.map(rate => ({ ...copyOf(rate), room_id: id }))),
  )
  const prices = await db
    .select()
    .from(ratePrices)
    .where(among(ratePrices.rate_id, idsOf(rates)))
    .orderBy(ratePrices.id)
  const ofRate = dealt(
    rates,
    prices.map(price => [price.rate_id, price]),
  )
  // Finds the source of a new rate by position. With 3 rates and 2 copies, the new rate at index 4
  // comes from the rate at index 1. The pairs are kept because the teams below need the old price
  // for each new one.
  const priceCopies = newRates.flatMap(({ id }, index) => ofRate[index % rates.length].map(price => ({ id, price })))
  const newPrices = await insertAll(
    context,
    ratePrices,
    priceCopies.map(({ id, price }) => ({ ...copyOf(price), rate_id: id })),
  )
  const teams = await db
    .select()
    .from(ratePriceTeams)
    .where(among(ratePriceTeams.price_id, idsOf(prices)))
  await insertAll(
    context,
    ratePriceTeams,
    newPrices.flatMap(({ id }, index) =>
      teams
        .filter(({ price_id }) => price_id === priceCopies[index].price.id)
        .map(({ team_id }) => ({ price_id: id, team_id })),
    ),
  )
  await raiseCreated(context, roomRecord, copies)
  return done(context, 'created', await roomRecord.complete(context, copies))
}

export const duplicateRoom = post(`${hotelsPath}/{hotel_id}/rooms/{id}/duplicate`, duplicate, carriers.hotels)

/** Rooms that can be booked as this type. */
export const offersType = (type: unknown) => sql`${rooms.type} @> ${JSON.stringify([String(type)])}::jsonb`
