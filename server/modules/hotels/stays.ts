/*
 * Books stays in a hotel's rooms, prices their nights and handles their approval. On each write,
 * complete fills in the hotel, the member, the decisions and the prices, while check tests the
 * result against the room. After saving, the room must still be free, and the package that holds
 * the stay gets new figures. Prices are kept night by night under a key of room, type and day, so
 * that a sold night is not priced again. A second, read-only resource lists the stays of all
 * hotels.
 */
import { daysFrom, pricesOfStay } from '@contract/hotels'
import { spreadMoney } from '@contract/money'
import { exactSum } from '@contract/values'
import { and, desc, eq, exists } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { asDay } from '../../core/dates'
import { asId, asList } from '../../core/query'
import { faultsOfNegatives, type FieldErrors } from '../../core/refusal'
import { differ, during, enteredBy, equals, resource, type ResourceOptions } from '../../core/resource'
import { filled } from '../../core/texts'
import { defineApproval } from '../approvals/agreement'
import { mostNights, refuseFull } from './free'
import { hotelsPath, ofHotel, pathHotel } from './hotels'
import { renewPackage } from './packages'
import { ratesFor, roomOfHotel, overlapping } from './rates'
import { stayRecord } from './stay-record'
import { rooms, stays, type RoomRow, type StayRow } from './tables'
import { texts } from './texts'

const staysPath = `${hotelsPath}/{hotel_id}/room-reservations`

type Stay = Partial<StayRow>

/**
 * Only members who may approve can set these. For others, complete removes them without an error.
 */
const decisions = ['approved_at', 'declined_at', 'payment_due_at'] as const

/**
 * Needs both days. Arriving and leaving on the same day is 0 nights and is refused, as is anything
 * above mostNights.
 */
export const faultsOfNights = ({ starts_at, ends_at }: Pick<Stay, 'starts_at' | 'ends_at'>): FieldErrors => {
  const nights = daysFrom(starts_at!, ends_at!)
  if (nights < 1) return { ends_at: texts.no_night }
  return nights > mostNights ? { ends_at: texts.too_many_nights } : {}
}

const faultsOfGuests = ({ adults_number, children_number }: Stay, room: RoomRow): FieldErrors => ({
  ...((adults_number ?? 1) > room.adults_number && {
    adults_number: filled(texts.too_many_guests, { count: room.adults_number }),
  }),
  ...((children_number ?? 0) > room.children_number && {
    children_number: filled(texts.too_many_guests, { count: room.children_number }),
  }),
})

/**
 * A change to one of these means that the nights must be priced again.
 */
const priced = ['room_id', 'room_type', 'starts_at', 'ends_at', 'booking_type'] as const

defineApproval(stays, {
  agreed: [...priced, 'hotel_id', 'adults_number', 'children_number', 'price'],
  own: ({ member_id }) => [member_id],
  byRight: {
    isApproved: ({ approved_at }) => Boolean(approved_at),
    withdrawn: { approved_at: null },
    may: ({ can }) => can('hms_approves_room_reservations'),
  },
})

/** A night in its room, as "7 double 2026-01-10". */
const nightIn = ({ room_id, room_type }: StayRow, day: string) => `${room_id} ${room_type} ${day}`

/** Only for data from before 2026-12-30: one price for all nights. If that is 0, the stay was never priced. */
const spreadOver = (nights: string[], price: number) => {
  const prices = spreadMoney(
    price,
    nights.map(() => 1),
  )
  return Object.fromEntries(nights.map((night, index) => [night, prices[index]]))
}

/**
 * What each night was sold for. Only for data from before 2026-12-30: stays have one price for all nights, or nights that do
 * not name the room.
 */
const soldNights = async (context: Context, stay: StayRow): Promise<Record<string, number>> => {
  // The room is loaded only for a stay that has a price but no prices by night. It serves to find
  // the days of the stay; the amounts come from the stored price.
  const room = !stay.night_prices && stay.price && (await roomOfHotel(context, stay.room_id, stay.hotel_id))
  const sold = room
    ? spreadOver(Object.keys(pricesOfStay(room, stay.room_type, stay)), stay.price)
    : (stay.night_prices ?? {})
  // A key with a space names its room already. A bare day gets the room and type that the stay had
  // before the change.
  return Object.fromEntries(
    Object.entries(sold).map(([night, price]) => [night.includes(' ') ? night : nightIn(stay, night), price]),
  )
}

/**
 * The prices for the member who entered the stay, even if a colleague moves it. A night that was sold keeps its price, also
 * for guests who leave earlier or change their room, and then think better of it.
 */
const priceNights = async (context: Context, stay: StayRow, room: RoomRow, before?: StayRow) => {
  // The rates of the stay's own member are used, not those of whoever makes the change.
  const rates = await ratesFor(context, [room.id], { member_id: stay.member_id, until: stay.ends_at })
  const sold = before ? await soldNights(context, before) : {}
  const nights = Object.entries(pricesOfStay({ ...room, rates }, stay.room_type, stay)).map(
    ([day, price]) => [nightIn(stay, day), price] as const,
  )
  // A sold price wins even if it is 0, because only a missing one falls back to the current rate.
  const prices = Object.fromEntries(nights.map(([night, price]) => [night, sold[night] ?? price]))
  // Nights that were given up stay on record, but only the present ones are summed. Three nights
  // sold at 100 and cut to two cost 200. Taking the third back makes 300 again, even if the rate
  // is now 120, while a fourth, new night would add 120.
  return { night_prices: { ...sold, ...prices }, price: exactSum(Object.values(prices)) }
}

/** A stay can be moved to another hotel. The path then names the new hotel. */
const complete: ResourceOptions<typeof stays>['complete'] = async (context, values, before) => {
  enteredBy('member_id')(context, values, before)
  // Where the path names no hotel, the stay keeps the one it had.
  values.hotel_id = 'hotel_id' in context.params ? (await pathHotel(context)).id : before?.hotel_id
  // Approval and refusal exclude each other, so setting one clears the other. If both are sent,
  // the refusal wins.
  if (!context.can('hms_approves_room_reservations')) for (const field of decisions) delete values[field]
  else if (values.declined_at) values.approved_at = null
  else if (values.approved_at) values.declined_at = null
  // The stay as it will be after the change. Pricing needs all its fields, and an edit may send
  // just one.
  const stay = { booking_type: 'days', ...before, ...values } as StayRow
  if (stay.starts_at && stay.ends_at) values.nights = daysFrom(stay.starts_at, stay.ends_at)
  // Wrong nights cannot be priced. The price is left alone here, and check reports the fault. The
  // same goes for a room that is not found below.
  if (!differ(values, before, ...priced) || Object.keys(faultsOfNights(stay)).length) return
  const room = await roomOfHotel(context, stay.room_id, stay.hotel_id)
  if (room) Object.assign(values, await priceNights(context, stay, room, before))
}

/** A package has figures that follow from these fields of its stays. */
const counted = [
  'hotel_id',
  'room_type',
  'starts_at',
  'ends_at',
  'adults_number',
  'children_number',
  'declined_at',
] as const

/**
 * A declined stay that is taken up again must find a free room, even if its room and days are the
 * same.
 */
const comesBack = (row: StayRow, before?: StayRow) => !!before?.declined_at && !row.declined_at

/**
 * Adds the rates of one room to the answer if the client asks for them with with_rates. Without it
 * nothing is added, and a room of another hotel gives an empty list. The rates are those for the
 * member who asks.
 */
const ratesBeside = async (context: Context) => {
  const { with_rates, period, room_type } = context.query
  const room = asId(with_rates)
  if (!room) return undefined
  const [since, until] = asList(period).map(day => asDay(day, context))
  const found = await roomOfHotel(context, room, (await pathHotel(context)).id)
  const options = { member_id: context.member?.id, since, until, type: room_type }
  return { rates: found ? await ratesFor(context, [room], options) : [] }
}

const stayResource = resource(staysPath, stayRecord, {
  fields: [
    'room_id',
    'starts_at',
    'ends_at',
    'room_type',
    'adults_number',
    'children_number',
    'booking_type',
    ...decisions,
    'created_by_reservation',
  ],
  filters: ['room_id', 'room_type'],
  where: { period: overlapping(stays.starts_at, stays.ends_at) },
  // Viewing is limited to the hotel in the path. For other purposes the hotel is still looked up,
  // but its condition is dropped: a stay that moves is stored under its old hotel while the path
  // names the new one.
  scope: async (context, purpose) =>
    purpose === 'view' ? ofHotel(stays.hotel_id)(context) : void (await ofHotel(stays.hotel_id)(context)),
  extra: ratesBeside,
  complete,
  async check(context, values, before): Promise<FieldErrors> {
    const stay = { adults_number: 1, children_number: 0, room_type: 'single' as const, ...before, ...values }
    const room = await roomOfHotel(context, stay.room_id, stay.hotel_id)
    if (!room) return { room_id: texts.other_hotel }
    // Type and guests are compared with the room only when they or the room change. Otherwise a
    // room that was altered later would block edits that have nothing to do with it, such as an
    // approval.
    return {
      ...faultsOfNights(stay),
      ...faultsOfNegatives(stay, ['children_number']),
      ...(stay.adults_number < 1 && { adults_number: 'above_zero' as const }),
      ...(differ(values, before, 'room_id', 'room_type') &&
        !room.type.includes(stay.room_type) && { room_type: texts.other_type }),
      ...(differ(values, before, 'room_id', 'adults_number', 'children_number') && faultsOfGuests(stay, room)),
    }
  },
  async saved(context, row, _body, before) {
    if (differ(row, before, 'room_id', 'starts_at', 'ends_at') || comesBack(row, before))
      await refuseFull(context, [row])
    // Only for changes to a stay that existed before, and only if one of the counted fields
    // differs.
    if (before && differ(row, before, ...counted)) await renewPackage(context, row.reservation_id)
  },
  async remove(context, { id, reservation_id }) {
    // The stay must be gone before the package is renewed, or its figures would still include it.
    await context.db.delete(stays).where(eq(stays.id, id))
    await renewPackage(context, reservation_id, { isGone: true })
  },
})

/** The stays of all hotels. The client sends "all" if no hotel is chosen. */
const everyStay = resource(`${staysPath}/global`, stayRecord, {
  methods: ['list'],
  fields: [],
  filters: ['hotel_id', 'room_id', 'room_type'],
  where: {
    // Despite its name, this range is compared with the day of arrival.
    created_at_range: (range, context) => during(stays.starts_at, range, context),
    // Without a usable category there is no condition, and the list is not narrowed. Otherwise a
    // subquery looks at the room of each stay, which avoids a join in the list itself.
    room_category: (category, { db }) => {
      const chosen = equals(rooms.category, category)
      const own = and(eq(rooms.id, stays.room_id), chosen)
      return chosen && exists(db.select({ id: rooms.id }).from(rooms).where(own))
    },
  },
  scope: context => (context.params.hotel_id === 'all' ? undefined : ofHotel(stays.hotel_id)(context)),
  narrowed: 'member_id',
  order: [desc(stays.id)],
})

export const stayEndpoints = [...stayResource, ...everyStay]
