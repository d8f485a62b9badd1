import { figuresOfStays, heldStays, isCalledOff, packageParts } from '@contract/hotels'
import { modelClass } from '@contract/models'
import { and, asc, eq, exists, or, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { done } from '../../core/answers'
import { get, post } from '../../core/endpoint'
import { onEventOf } from '../../core/events'
import { linesOf } from '../../core/lines'
import { asId, asIds, asText } from '../../core/query'
import { many, one, only, record, type RecordFrom } from '../../core/record'
import { faultsOfNegatives, invalid, Refusal, type FieldErrors } from '../../core/refusal'
import { during, enteredBy, equals, matches, resource, type ResourceOptions } from '../../core/resource'
import { noonOf } from '../../core/dates'
import { byReachedPhone, faultOfCustomer, reachedCustomer } from '../customers'
import { defineLinkable } from '../items'
import { ownsOrder, standingOrders } from '../sales'
import { salesOrders } from '../sales/tables'
import { agreeOn, beyondOrder } from './charged'
import { needsRooms, refuseFull, staysOf } from './free'
import { path, shortHotel } from './hotels'
import { stayRecord } from './stay-record'
import { packages, stays, trips, type PackageRow, type StayRow, type TripRow } from './tables'
import { texts } from './texts'

export const packagesPath = `${path}/reservations`

const tripLines = linesOf(trips, 'reservation_id', {
  fields: ['name', 'type', 'starts_at', 'persons_count', 'gather_place', 'price', 'status', 'notes'],
  check: (_context, trip) => faultsOfNegatives(trip, ['price', 'persons_count']),
})

const tripRecord = record(trips)
export type Trip = RecordFrom<typeof tripRecord>

const shortTrip = only(tripRecord, ['id', 'name', 'price', 'model_name', 'reservation_id'])

/** Orders can sell trips. A sold trip stays on its order when the trip itself is deleted. */
defineLinkable(trips, {
  record: () => shortTrip,
  describe: ({ id, name, price }) => ({ name: name || `#${id}`, price }),
})

/** The fields of a package that members enter. */
const entered = [
  'customer_id',
  ...packageParts,
  'hotel_reservation_status',
  'transportation_reservation_status',
  'supplier_name',
  'broker_name',
  'sets_no',
  'meal_plan',
  'price',
  'notes',
  'trans_pick_up',
  'transportation_arrives_at',
  'transportation_departures_at',
  'transportation_price',
  'transportation_notes',
] as const

/** The fields that are worked out from its stays, if it has any. */
const figures = [
  'hotel_id',
  'rooms_no',
  'room_type',
  'adults_no',
  'child_no',
  'nights_no',
  'arrives_at',
  'departures_at',
] as const

const packageRecord = record(packages, {
  customer: reachedCustomer,
  hotel: one('hotel_id', () => shortHotel),
  room_reservations: many(
    () => stayRecord,
    'reservation_id',
    ({ id }) => [asc(id)],
  ),
  room_reservation_ids: (_context, _rows, records: { room_reservations: { id: number }[] }[]) =>
    records.map(({ room_reservations }) => room_reservations.map(({ id }) => id)),
  trips: tripLines.field(),
  beyond_order: beyondOrder,
  /** Whether a canceled package has an order that still counts as sold. */
  order_stands: async (context, rows: PackageRow[], records: { trips: TripRow[] }[]) => {
    const canceled = rows.filter((row, index) => isCalledOff({ ...row, trips: records[index].trips }))
    const standing = await standingOrders(context, canceled)
    return rows.map(({ sales_order_id }) => standing.has(sales_order_id!))
  },
  // Changes with the fields that members enter and with the trips, so that an older form cannot undo other members'
  // changes. Stays do not count, because they may be added or removed while a form is open.
  version: tripLines.version(row => entered.map(name => row[name])),
})

export type Package = RecordFrom<typeof packageRecord>

const faultOfOrder = ownsOrder(packages, (context, id) => packageResource.row(context, id, 'update'))

// By now the package knows its order.
onEventOf(salesOrders, async (context, { name, record: order }) => {
  if (name === 'created' && order.saleable_type === modelClass.hmsReservation) await agreeOn(context, order.id)
})

type Options = ResourceOptions<typeof packages>

/** The stays that a request names, locked until it ends. A stay belongs to at most one package. */
const staysToAttach = async ({ db, body }: Context, id?: number) => {
  const ids = asIds(body.room_reservation_ids)
  if (!ids.length) return []
  const named = await db.select().from(stays).where(among(stays.id, ids)).orderBy(stays.id).for('update')
  if (named.some(({ reservation_id }) => reservation_id && reservation_id !== id))
    throw new Refusal(409, texts.in_other_package)
  return named.filter(({ reservation_id }) => !reservation_id)
}

/** The figures that a package gets from its stays. A stay has days without times. */
const figuresOf = async (context: Context, all: StayRow[], dates?: Partial<PackageRow>) => {
  const dated = all.map(async stay => ({
    ...stay,
    starts_at: await noonOf(context, stay.starts_at),
    ends_at: await noonOf(context, stay.ends_at),
  }))
  const { arrives_at, departures_at, ...counts } = figuresOfStays(await Promise.all(dated), dates)
  return {
    ...counts,
    arrives_at: arrives_at && new Date(arrives_at),
    departures_at: departures_at && new Date(departures_at),
  }
}

/**
 * A form adds the stays that it names and removes none, because a colleague may have added others after it was opened.
 * If the form does not know all stays, the figures that it sends are wrong and are worked out here.
 */
const complete: Options['complete'] = async (context, values, before) => {
  enteredBy('member_id')(context, values, before)
  const added = await staysToAttach(context, before?.id)
  const stored = before ? await staysOf(context, before.id) : []
  const named = asIds(context.body.room_reservation_ids)
  const knowsAll = context.body.room_reservation_ids === undefined || stored.every(({ id }) => named.includes(id))
  if (!added.length && knowsAll) return
  // Whoever adds a room need not say that the package has a hotel.
  if (added.length && context.body.is_hotel_reservation === undefined) values.is_hotel_reservation = true
  const all = [...stored, ...added]
  Object.assign(values, await figuresOf(context, all, { ...before, ...values }))
  if (!(values.hotel_id ?? before?.hotel_id)) values.hotel_id = all[0].hotel_id
}

const inRange = (name: 'created_at' | 'arrives_at' | 'departures_at') => (range: unknown, context: Context) =>
  during(packages[name], range, context)

const asPart = (given: unknown) => packageParts.find(part => part === given)

/** Each trip has its own status. A package matches if one of its trips does. */
const hasStatus = ({ db, query }: Context, status: unknown) => {
  const ofTrips = db
    .select({ id: trips.id })
    .from(trips)
    .where(and(eq(trips.reservation_id, packages.id), equals(trips.status, status)))
  const byPart = {
    is_hotel_reservation: equals(packages.hotel_reservation_status, status),
    is_transportation_reservation: equals(packages.transportation_reservation_status, status),
    is_internal_trips_reservation: exists(ofTrips),
  }
  const asked = asPart(query.reservation)
  return or(...(asked ? [asked] : packageParts).map(part => and(packages[part], byPart[part])))
}

const packageResource = resource(packagesPath, packageRecord, {
  fields: [...entered, ...figures],
  lines: { trips: tripLines },
  search: ['supplier_name', 'broker_name'],
  filters: ['hotel_id', 'customer_id'],
  where: {
    supplier_name: text => matches([packages.supplier_name], text),
    contact_phone: byReachedPhone(packages.customer_id),
    created_at_range: inRange('created_at'),
    arrives_at_range: inRange('arrives_at'),
    departures_at_range: inRange('departures_at'),
    trip_type: (type, { db }) =>
      asText(type)
        ? exists(
            db
              .select({ id: trips.id })
              .from(trips)
              .where(and(eq(trips.reservation_id, packages.id), eq(trips.type, asText(type)))),
          )
        : undefined,
    reservation: part => (asPart(part) ? eq(packages[asPart(part)!], true) : undefined),
    status: (status, context) => (asText(status) ? hasStatus(context, status) : undefined),
  },
  narrowed: 'member_id',
  complete,
  async check(context, values, before) {
    const errors: FieldErrors = {
      ...faultsOfNegatives(values, [
        'price',
        'transportation_price',
        'rooms_no',
        'adults_no',
        'child_no',
        'sets_no',
        'nights_no',
      ]),
      ...faultOfOrder(values, before),
      ...(await faultOfCustomer(context, values, before)),
    }
    return errors
  },
  async saved(context, row, _body, before) {
    for (const { id } of await staysToAttach(context, row.id))
      await context.db.update(stays).set({ reservation_id: row.id }).where(eq(stays.id, id))
    // Its rooms may have been taken in the meantime.
    if (before && !needsRooms(before) && needsRooms(row)) await refuseFull(context, await staysOf(context, row.id))
  },
  async remove({ db }, { id, sales_order_id }) {
    if (sales_order_id) throw new Refusal(409, texts.has_order)
    await db.delete(packages).where(eq(packages.id, id))
  },
})

/**
 * Updates the figures and dates of a package after one of its stays has changed. If the stay was deleted, the dates
 * remain.
 */
export const renewPackage = async (context: Context, id: number | null, { isGone = false } = {}) => {
  if (!id) return
  const all = heldStays(await staysOf(context, id))
  const { arrives_at, departures_at, nights_no, ...counts } = await figuresOf(context, all)
  const [{ hotel_id }] = await context.db.select().from(packages).where(eq(packages.id, id))
  await packageResource.update(context, id, {
    ...counts,
    ...(!isGone && all.length && { arrives_at, departures_at, nights_no }),
    // The package goes along when its guests have moved to another hotel.
    ...(all.length && !all.some(stay => stay.hotel_id === hotel_id) && { hotel_id: all[0].hotel_id }),
  })
}

const namedStay = ({ body }: Context) => {
  const id = asId(body.room_reservation_id)
  if (!id) throw invalid({ room_reservation_id: 'required' })
  return id
}

const attach = async (context: Context) => {
  const id = namedStay(context)
  if (!(await context.db.$count(stays, eq(stays.id, id)))) throw invalid({ room_reservation_id: 'missing_record' })
  const known = await staysOf(context, (await packageResource.row(context, context.params.id, 'update')).id)
  const room_reservation_ids = [...known.map(stay => stay.id), id]
  return done(context, 'updated', await packageResource.update(context, context.params.id, { room_reservation_ids }))
}

/** If the stay has been deleted already, there is nothing left to do. */
const detach = async (context: Context) => {
  const { db } = context
  const { id } = await packageResource.row(context, context.params.id, 'update')
  const own = and(eq(stays.id, namedStay(context)), eq(stays.reservation_id, id))
  const freed = await db.update(stays).set({ reservation_id: null }).where(own).returning()
  if (freed.length) {
    await refuseFull(context, freed)
    await renewPackage(context, id, { isGone: true })
  }
  return done(context, 'updated', await packageRecord.find(context, id))
}

const listTrips = async (context: Context) => {
  const { id } = await packageResource.row(context, context.params.id)
  const where = and(eq(trips.reservation_id, id), matches([trips.name, trips.type], context.query.search))
  return { data: await tripRecord.select(context, where, [sql`${trips.position}`, sql`${trips.id}`]) }
}

export const packageEndpoints = [
  ...packageResource,
  post(`${packagesPath}/{id}/attach-room-reservation`, attach),
  post(`${packagesPath}/{id}/detach-room-reservation`, detach),
  get(`${packagesPath}/{id}/trips`, listTrips),
]
