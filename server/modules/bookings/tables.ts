import {
  companionGenders,
  entityTypes,
  propertyTypes,
  reservationStatuses,
  type EntityLayout,
} from '@contract/bookings'
import { modelClass } from '@contract/models'
import { integer, text } from 'drizzle-orm/pg-core'
import { flag, json, moment, money, quantity, ref, secret, table } from '../../core/columns'
import { customers, type ContactPhone } from '../customers/tables'
import { members } from '../team/tables'

const amount = () => money().notNull().default(0)
const persons = (initially: number) => integer().notNull().default(initially)
/** Deleted records keep their row, because past reservations still show its name. */
const leavesTraces = () => ({ deleted_at: secret(moment()) })

/** A building, a restaurant or a piece of land with bookable places on its floors. */
export const properties = table('pbs_properties', {
  name: text().notNull(),
  type: text({ enum: propertyTypes }).notNull().default('land'),
  floors: integer().notNull().default(1),
  /** By the place of a floor in the list. An empty name leaves the floor without one. */
  floor_names: json<string[]>().notNull().default([]),
  address: text(),
  ...leavesTraces(),
})

export const entityCategories = table('pbs_entity_categories', { name: text().notNull() })
export const reservationCategories = table('pbs_reservation_categories', { name: text().notNull() })

/** Extras that can be added to a reservation. */
export const resources = table('pbs_resources', { name: text().notNull(), base_tax: amount() })

export const timedEvents = table(
  'pbs_timed_events',
  { name: text().notNull(), starts_at: moment().notNull(), ends_at: moment() },
  { indexes: [['starts_at']] },
)

/** A place that can be reserved: a table, a room or an area. */
export const entities = table('pbs_entities', {
  property_id: ref(() => properties).notNull(),
  name: text().notNull(),
  floor_number: integer().notNull().default(1),
  seats: persons(1),
  dimensions: json<Record<string, unknown>>().notNull().default({}),
  type: text({ enum: entityTypes }).notNull().default('object'),
  category_id: ref(() => entityCategories, 'set null'),
  /** The price of one hour. */
  base_price: amount(),
  editor_data: json<EntityLayout>(),
  ...leavesTraces(),
})

export const reservations = table(
  'pbs_reservations',
  {
    /** The member who has entered it. */
    member_id: ref(() => members, 'set null'),
    name: text().notNull(),
    contact_phone: json<ContactPhone>().notNull(),
    /** The phone number in the form that searches use. */
    number: secret(text()).notNull(),
    customer_id: ref(() => customers, 'set null'),
    property_id: ref(() => properties),
    floor: integer(),
    entity_id: ref(() => entities),
    category_id: ref(() => reservationCategories, 'set null'),
    timed_event_id: ref(() => timedEvents, 'set null'),
    status: text({ enum: reservationStatuses }).notNull().default('pending'),
    seats: persons(1),
    starts_at: moment().notNull(),
    ends_at: moment(),
    /** The moment from which it counts as over: its end, some hours after its start, or the check-out. */
    over_at: secret(moment()).notNull(),
    adults_count: persons(0),
    adults_female_count: persons(0),
    children_count: persons(0),
    order_amount: money(),
    /** The price of the place when it was reserved. */
    hourly_price: amount(),
    amount: amount(),
    resources_tax: amount(),
    total_amount: amount(),
    booked_by: text(),
    notes: text(),
  },
  {
    model: modelClass.pbsReservation,
    indexes: [['entity_id', 'starts_at'], ['starts_at'], ['created_at'], ['over_at']],
  },
)

export const reservationResources = table(
  'pbs_reservation_resources',
  {
    reservation_id: ref(() => reservations, 'cascade').notNull(),
    position: integer().notNull().default(0),
    name: text().notNull().default(''),
    /** The tax on one of them. */
    tax_amount: amount(),
    quantity: quantity().notNull().default(1),
  },
  { indexes: [['reservation_id']] },
)

export const companions = table(
  'pbs_reservation_companions',
  {
    reservation_id: ref(() => reservations, 'cascade').notNull(),
    position: integer().notNull().default(0),
    name: text().notNull().default(''),
    gender: text({ enum: companionGenders }).notNull().default('male'),
    is_child: flag(),
  },
  { indexes: [['reservation_id']] },
)

export type PropertyRow = typeof properties.$inferSelect
export type EntityRow = typeof entities.$inferSelect
export type ReservationRow = typeof reservations.$inferSelect
