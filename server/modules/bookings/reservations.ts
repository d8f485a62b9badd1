/*
 * Serves reservations and moves them between places. On saving, `complete` first derives the phone
 * number, location, end and cost. `check` then tests the merged result and looks for another
 * reservation holding the place. `move` is a separate endpoint that can also take the place from
 * the reservation it replaces. Searching for a holder takes the turn of the place, so that two
 * requests cannot both find it free.
 */
import { costOfReservation, holdsPlace, mostPersons } from '@contract/bookings'
import { and, asc, desc, eq, gte, inArray, isNull, lte, not, or } from 'drizzle-orm'
import { isTruthy } from '@contract/values'
import { done } from '../../core/answers'
import type { Context } from '../../core/context'
import { asBorder, now } from '../../core/dates'
import { put } from '../../core/endpoint'
import { linesOf } from '../../core/lines'
import { asId } from '../../core/query'
import { one, only, record, shownOnlyWithout, type RecordFrom } from '../../core/record'
import { faultsOfNegatives, invalid, Refusal, type FieldErrors } from '../../core/refusal'
import { differ, during, enteredBy, matches, resource, type ResourceOptions } from '../../core/resource'
import { updateRow } from '../../core/rows'
import { sumRows } from '../../core/totals'
import { baseCurrency } from '../common/exchange-rates'
import { defaultCountry, faultOfCustomer, plainNumber, readPhone, shortCustomer, soughtDigits } from '../customers'
import { shortMember } from '../team/members'
import { path, reservationCategoryRecord, timedEventRecord } from './catalog'
import { heldBy, holderBeside, lastsBeyond, overAt, takeTurnsAt } from './occupancy'
import { propertyResource, shortProperty } from './properties'
import { companions, entities, reservationResources, reservations, type EntityRow, type ReservationRow } from './tables'
import { texts } from './texts'

export const reservationsPath = `${path}/reservations`

const lines = {
  resources: linesOf(reservationResources, 'reservation_id', {
    fields: ['name', 'tax_amount', 'quantity'],
    check: (_context, line) => faultsOfNegatives(line, ['tax_amount', 'quantity']),
  }),
  companions: linesOf(companions, 'reservation_id', { fields: ['name', 'gender', 'is_child'] }),
}

const shortEntity = only(record(entities), ['id', 'name', 'property_id', 'floor_number', 'seats', 'base_price'])

const reservationRecord = record(reservations, {
  property: one('property_id', () => shortProperty),
  entity: one('entity_id', () => shortEntity),
  category: one('category_id', () => reservationCategoryRecord),
  timed_event: one('timed_event_id', () => timedEventRecord),
  customer: one('customer_id', () => shortCustomer),
  member: one('member_id', () => shortMember),
  resources: lines.resources.field(),
  companions: lines.companions.field(),
  is_of_others: shownOnlyWithout('pbs_reservations_update'),
})
export type Reservation = RecordFrom<typeof reservationRecord>

/** The place, if it can still be reserved. */
const placeOf = async ({ db }: Context, id: number | null | undefined): Promise<EntityRow | undefined> =>
  id
    ? (
        await db
          .select()
          .from(entities)
          .where(and(eq(entities.id, id), isNull(entities.deleted_at)))
      )[0]
    : undefined

type Options = ResourceOptions<typeof reservations, typeof lines>

/**
 * Fills in what the form does not send. The order matters: phone, price and location are put into
 * `values` first, so that the merged reservation below already has them when its end and cost are
 * worked out.
 */
const complete: Options['complete'] = async (context, values, before, { resources }) => {
  enteredBy('member_id')(context, values, before)
  // `number` is derived only when a phone is sent; otherwise the stored one stays. `check` takes a
  // missing number as the sign of an absent or unreadable phone.
  if (values.contact_phone) {
    values.contact_phone = readPhone(values.contact_phone, await defaultCountry(context))
    values.number = plainNumber(values.contact_phone.value, values.contact_phone.country)
  }
  if (differ(values, before, 'entity_id', 'property_id', 'floor')) {
    // A new place brings its own price, and clearing the place sets the price to 0. If only
    // property or floor changes, the stored place is read and the price stays.
    const moves = differ(values, before, 'entity_id')
    const place = await placeOf(context, moves ? values.entity_id : before?.entity_id)
    if (moves) values.hourly_price = place?.base_price ?? 0
    // The reservation gets property and floor from its place, unless the form names others.
    if (place && !values.property_id && (moves || 'property_id' in values)) values.property_id = place.property_id
    // Moving to a place on floor 2 without naming a floor gives floor 2. Without a move, a floor
    // sent as null is filled in again from the place, while one that was not sent is left alone.
    if (place && !values.floor && (moves || 'floor' in values)) values.floor = place.floor_number
  }
  const reservation = { ...before, ...values } as ReservationRow
  // The searches for clashes read this stored end. A pending reservation from 18:00 without an end
  // is over at 06:00 the next day. `before` is passed so that a reservation already fulfilled
  // keeps the moment at which its guests left, instead of getting the present one.
  values.over_at = overAt(context, { ...reservation, status: reservation.status ?? 'pending' }, before)
  Object.assign(values, costOfReservation({ ...reservation, resources }, await baseCurrency(context)))
}

const counts = ['adults_count', 'adults_female_count', 'children_count'] as const

/**
 * Tests property, floor and place against each other. A property or place is looked up only when
 * the location changes, so editing the notes of an old reservation still works after its place has
 * been deleted.
 */
const faultOfPlace = async (
  context: Context,
  reservation: ReservationRow,
  before?: ReservationRow,
): Promise<FieldErrors> => {
  const { entity_id, property_id, floor } = reservation
  if (property_id && differ(reservation, before, 'property_id', 'floor')) {
    const property = await propertyResource.seen(context, property_id)
    if (!property) return { property_id: 'missing_record' }
    if (floor && (floor < 1 || floor > property.floors)) return { floor: texts.no_such_floor }
  }
  // A floor means nothing without a property. This holds for each save, even if neither of them
  // has changed.
  if (floor && !property_id) return { floor: texts.no_such_floor }
  if (!entity_id || !differ(reservation, before, 'entity_id', 'property_id', 'floor')) return {}
  const place = await placeOf(context, entity_id)
  if (!place) return { entity_id: 'missing_record' }
  // The place must be exactly where the reservation says: a table on floor 2 is refused for a
  // reservation that names floor 1.
  return place.property_id === property_id && place.floor_number === floor ? {} : { entity_id: texts.elsewhere }
}

const check: Options['check'] = async (context, values, before): Promise<FieldErrors> => {
  // The defaults stand in for fields that a new reservation may leave out. Stored values override
  // them, and sent ones override both.
  const reservation = { seats: 1, status: 'pending', entity_id: null, ...before, ...values } as ReservationRow
  const { starts_at, ends_at, contact_phone, seats } = reservation
  const errors: FieldErrors = {
    ...(!reservation.number && { contact_phone: contact_phone.value ? 'wrong' : 'required' }),
    ...((seats < 1 || seats > mostPersons) && { seats: texts.one_to_hundred }),
    ...Object.fromEntries(
      counts
        .filter(name => (reservation[name] ?? 0) < 0 || (reservation[name] ?? 0) > mostPersons)
        .map(name => [name, texts.up_to_hundred]),
    ),
    ...faultsOfNegatives(reservation, ['order_amount']),
    ...(ends_at && ends_at < starts_at && { ends_at: 'before_start' as const }),
    ...(await faultOfCustomer(context, values, before)),
    ...(await faultOfPlace(context, reservation, before)),
  }
  // The search for a clash runs only once the other tests have passed, and only if place, times or
  // status change. Other edits thus never wait for the turn of the place.
  if (Object.keys(errors).length || !differ(values, before, 'entity_id', 'starts_at', 'ends_at', 'status'))
    return errors
  // This call takes the turn of the place before it searches. Deleting a place takes the same
  // turn, so the place has to be read again after this call and not before it.
  const holder = await holderBeside(context, reservation)
  if (holder) return { entity_id: heldBy(context, holder) }
  // The place may have been deleted since somebody chose it, or while this request waited.
  const { entity_id, status } = reservation
  return entity_id && holdsPlace(status) && !(await placeOf(context, entity_id)) ? { entity_id: 'missing_record' } : {}
}

/**
 * Maps the switches in the query to statuses; the one called `reserved` stands for `pending`.
 */
const toggles = { busy: 'busy', reserved: 'pending' } as const

/** If several switches of the side list are on, a reservation needs to match only one of them. */
const switchedOn = (_value: unknown, context: Context) => {
  const { query } = context
  // With `busy` and `upcoming` on, a reservation matches if it is busy or starts from now on. Each
  // switch is registered with this same condition, so sending several does not narrow the result.
  // If all are off, both parts are undefined and no condition results.
  const statuses = Object.entries(toggles).flatMap(([name, status]) => (isTruthy(query[name]) ? [status] : []))
  return or(
    statuses.length ? inArray(reservations.status, statuses) : undefined,
    isTruthy(query.upcoming) ? gte(reservations.starts_at, now(context)) : undefined,
  )
}

const latestFirst = [desc(reservations.starts_at), desc(reservations.id)]

/** First what is happening now and comes next, the soonest first; then the past. */
const fromNowOn = (context: Context) => {
  // The second part negates the condition of the first, so no reservation is listed in both.
  const lasting = lastsBeyond(context, now(context))
  return [
    { where: lasting, order: [asc(reservations.starts_at), asc(reservations.id)] },
    { where: not(lasting), order: latestFirst },
  ]
}

const { seats, adults_count, adults_female_count, total_amount } = reservations

const reservationResource = resource(reservationsPath, reservationRecord, {
  fields: [
    'name',
    'contact_phone',
    'customer_id',
    'property_id',
    'floor',
    'entity_id',
    'category_id',
    'status',
    'seats',
    'starts_at',
    'ends_at',
    'timed_event_id',
    ...counts,
    'order_amount',
    'booked_by',
    'notes',
  ],
  lines,
  search: ['name'],
  filters: ['seats', 'property_id', 'floor', 'entity_id', 'customer_id', 'category_id', 'status', 'timed_event_id'],
  where: {
    phone_number: phone => matches([reservations.number], soughtDigits(phone)),
    booked_by: text => matches([reservations.booked_by], text),
    // `date_range` looks at when a reservation was created, `start_range` at when it begins.
    date_range: (range, context) => during(reservations.created_at, range, context),
    start_range: (range, context) => during(reservations.starts_at, range, context),
    starts_at(given, context) {
      const first = asBorder(given, context, false)
      return first && gte(reservations.starts_at, first)
    },
    // Like `starts_at`, this limits the beginning of a reservation. The two together select those
    // that begin within a range, even if they end after it.
    ends_at(given, context) {
      const last = asBorder(given, context, true)
      return last && lte(reservations.starts_at, last)
    },
    busy: switchedOn,
    reserved: switchedOn,
    upcoming: switchedOn,
  },
  /** With this condition the database checks the company once, and not for each row. */
  scope: ({ tenant }) => eq(reservations.tenant_id, tenant.id),
  order: latestFirst,
  // With `sortTimeDesc` on there are no parts, and the plain order above applies: latest start
  // first.
  parts: context => (isTruthy(context.query.sortTimeDesc) ? undefined : fromNowOn(context)),
  // The sums use the condition handed in by the list, so they follow its filters.
  extra: async (context, where) => ({
    totals: await sumRows(context, reservations, where, { seats, adults_count, adults_female_count, total_amount }),
  }),
  rights: {
    view: 'pbs_reservations_view',
    create: 'pbs_reservations_create',
    update: 'pbs_reservations_update',
    delete: 'pbs_reservations_delete',
    export: 'pbs_export_reservations',
  },
  rangedExport: 'GET',
  sheet: [
    { key: 'name' },
    { key: 'seats' },
    { key: 'entity' },
    { key: 'phone_number', value: ({ contact_phone }) => contact_phone.value },
    { key: 'booked_by' },
    { key: 'category' },
    { key: 'notes' },
    {
      key: 'resources',
      value: ({ resources }) =>
        resources.map(({ name, quantity }: { name: string; quantity: number }) => `${name} x${quantity}`),
    },
    { key: 'adults_female_count' },
    { key: 'adults_count' },
  ],
  complete,
  check,
})

/** It may have been deleted in the meantime. */
const heldRow = async ({ db }: Context, id: number) =>
  (await db.select().from(reservations).where(eq(reservations.id, id)).for('update'))[0] as ReservationRow | undefined

/** Removes the place from a reservation. Everything else stays, including its price. */
const takePlaceFrom = (context: Context, before: ReservationRow) =>
  updateRow(context, reservationRecord, before, { entity_id: null })

/**
 * Moves a reservation to another place. The reservation that the plan has shown there, sent as `replaces`, loses the
 * place. One that a colleague has put there in the meantime keeps it.
 */
const move = async (context: Context) => {
  const { params, body } = context
  const place = await placeOf(context, asId(body.entity_id))
  if (!place) throw invalid({ entity_id: body.entity_id ? 'missing_record' : 'required' })
  // The turn is taken before any reservation is read, so what is found at the place below still
  // holds when the move is stored.
  await takeTurnsAt(context, place.id)
  const moved = await reservationResource.row(context, params.id, 'update')
  const wanted = { ...moved, entity_id: place.id }
  const replaced = asId(body.replaces)
  // A reservation cannot replace itself, and one deleted in the meantime counts as not sent.
  // Otherwise its row is locked, so it cannot change before the move is finished.
  const shown = replaced && replaced !== moved.id ? await heldRow(context, replaced) : undefined
  // The first search leaves out the reservation to be replaced. Anyone else in the way ends the
  // request here, before anything has been written.
  const holder = await holderBeside(context, wanted, shown ? [shown.id] : [])
  if (holder) {
    const text = heldBy(context, holder)
    throw new Refusal(409, text, { entity_id: text })
  }
  // The second search leaves out nobody, so the only holder it can find is the shown reservation.
  // That one loses the place only if it is still there and the times clash. When moving one for
  // 20:00 to 22:00, a pending one until 21:00 has to give way, while one from 18:00 to 19:00
  // stays.
  if (shown?.entity_id === place.id && (await holderBeside(context, wanted))) await takePlaceFrom(context, shown)
  const { property_id, floor_number } = place
  // Property and floor go along with the place, because `check` refuses a place that is elsewhere.
  // The update comes last, when the replaced reservation no longer holds the place.
  const given = { entity_id: place.id, property_id, floor: floor_number }
  return done(context, 'updated', await reservationResource.update(context, moved.id, given))
}

export const reservationEndpoints = [
  ...reservationResource,
  put(`${reservationsPath}/{id}/entity`, move, { can: 'pbs_reservations_update' }),
]
