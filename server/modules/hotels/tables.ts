import {
  bookingTypes,
  confirmationStatuses,
  hotelServices,
  mealPlans,
  roomCategories,
  roomTypes,
  type Bed,
  type RoomType,
} from '@contract/hotels'
import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { integer, text } from 'drizzle-orm/pg-core'
import {
  code,
  day,
  flag,
  json,
  list,
  moment,
  money,
  noon,
  olderRows,
  quantity,
  ref,
  secret,
  table,
} from '../../core/columns'
import { contactColumns, customers } from '../customers/tables'
import { salesOrders } from '../sales/tables'
import { members, teams } from '../team/tables'

const amount = () => money().notNull().default(0)
const service = () => text({ enum: hotelServices }).notNull().default('no')
const status = () => text({ enum: confirmationStatuses }).notNull().default('not_confirmed')

/** The member who has entered it. */
const maker = () => ref(() => members, 'set null')

export const hotels = table(
  'hms_hotels',
  {
    member_id: maker(),
    name: text().notNull(),
    stars: integer().notNull().default(0),
    address: text().notNull(),
    /** Latitude and longitude, separated by a comma. */
    map_location: text(),
    branches_count: integer().notNull().default(1),
    company_name: text(),
    country_code: text().notNull(),
    city_id: integer(),
    postal_code: text(),
    aqua_park_no: quantity().notNull().default(0),
    line: text().notNull().default('0'),
    wifi: service(),
    beach: service(),
    parking_state: service(),
    pets_state: service(),
    notes: text(),
    mp_breakfast_price: amount(),
    mp_half_board_price: amount(),
    mp_full_board_price: amount(),
    mp_soft_inclusive_price: amount(),
  },
  { model: modelClass.hmsHotel },
)

export const hotelContacts = table(
  'hms_hotel_contacts',
  { hotel_id: ref(() => hotels, 'cascade').notNull(), ...contactColumns() },
  { indexes: [['hotel_id']] },
)

/** A type of room. `stock` is the number of such rooms in the hotel. */
export const rooms = table(
  'hms_rooms',
  {
    hotel_id: ref(() => hotels, 'cascade').notNull(),
    name: text().notNull(),
    category: text({ enum: roomCategories }).notNull(),
    stock: integer().notNull().default(1),
    type: list<RoomType>().default(['single']),
    beds: list<Bed>(),
    bed_num: integer().notNull().default(0),
    living_room_num: integer().notNull().default(1),
    bathroom_num: integer().notNull().default(1),
    smoking: flag(),
    size: quantity().notNull().default(0),
    size_in_meters: flag(true),
    adults_number: integer().notNull().default(1),
    children_number: integer().notNull().default(0),
    base_price: amount(),
    group_price: amount(),
    days_rule_value: integer(),
    days_rule_date: day(),
  },
  { indexes: [['hotel_id']] },
)

const roomType = () => text({ enum: roomTypes }).notNull().default('single')

/** The price of a room from the first to the last day of a period. */
export const roomRates = table(
  'hms_room_rates',
  {
    hotel_id: ref(() => hotels, 'cascade').notNull(),
    room_id: ref(() => rooms, 'cascade').notNull(),
    room_type: roomType(),
    starts_at: day().notNull(),
    ends_at: day().notNull(),
    retail_price: money().notNull(),
    wholesale_price: money().notNull(),
    group_price: money().notNull(),
  },
  { indexes: [['hotel_id'], ['room_id', 'starts_at']] },
)

/** A wholesale price for some teams and for all teams below them. */
export const ratePrices = table(
  'hms_room_rate_prices',
  { rate_id: ref(() => roomRates, 'cascade').notNull(), amount: money().notNull() },
  { indexes: [['rate_id']] },
)

export const ratePriceTeams = table(
  'hms_room_rate_price_teams',
  { price_id: ref(() => ratePrices, 'cascade').notNull(), team_id: ref(() => teams, 'cascade').notNull() },
  { unique: [['price_id', 'team_id']] },
)

/** What is sold to one customer as a whole: hotel, transport and trips. It is paid through its order. */
export const packages = table(
  'hms_reservations',
  {
    member_id: maker(),
    customer_id: ref(() => customers).notNull(),
    hotel_id: ref(() => hotels),
    sales_order_id: ref(() => salesOrders, 'set null'),
    /** How much more it came to than its order charged when that was made, before discounts. */
    agreed_difference: money(),
    is_hotel_reservation: flag(),
    is_transportation_reservation: flag(),
    is_internal_trips_reservation: flag(),
    hotel_reservation_status: status(),
    transportation_reservation_status: status(),
    supplier_name: text(),
    broker_name: text(),
    rooms_no: integer(),
    room_type: text(),
    adults_no: integer(),
    child_no: integer(),
    sets_no: integer(),
    nights_no: integer(),
    arrives_at: moment(),
    departures_at: moment(),
    meal_plan: text({ enum: mealPlans }).notNull().default('no_meal'),
    price: amount(),
    notes: text(),
    trans_pick_up: text(),
    transportation_arrives_at: moment(),
    transportation_departures_at: moment(),
    transportation_price: amount(),
    transportation_notes: text(),
  },
  { model: modelClass.hmsReservation, indexes: [['customer_id'], ['created_at'], ['sales_order_id'], ['hotel_id']] },
)

export const trips = table(
  'hms_reservation_trips',
  {
    reservation_id: ref(() => packages, 'cascade').notNull(),
    position: integer().notNull().default(0),
    name: text(),
    type: text(),
    starts_at: moment(),
    persons_count: integer().notNull().default(0),
    gather_place: text(),
    price: amount(),
    status: status(),
    notes: text(),
  },
  { model: modelClass.hmsReservationTrip, indexes: [['reservation_id']] },
)

/** A booked room. It is taken for all nights from the first to the last day. */
export const stays = table(
  'hms_room_reservations',
  {
    member_id: maker(),
    hotel_id: ref(() => hotels).notNull(),
    room_id: ref(() => rooms).notNull(),
    reservation_id: ref(() => packages, 'cascade'),
    starts_at: day().notNull(),
    ends_at: day().notNull(),
    /**
     * Worked out from the two days. Because there are few long stays, searches treat them separately and find all
     * others by their first day.
     */
    nights: olderRows(integer().notNull(), sql`ends_at - starts_at`),
    room_type: roomType(),
    adults_number: integer().notNull().default(1),
    children_number: integer().notNull().default(0),
    booking_type: text({ enum: bookingTypes }).notNull().default('days'),
    /** The price at which it was sold. */
    price: amount(),
    /** That of each night or block that it has or had, by room and first day. Older stays have none. */
    night_prices: secret(json<Record<string, number>>()),
    payment_due_at: noon(),
    approved_at: moment(),
    declined_at: moment(),
    created_by_reservation: flag(true),
  },
  {
    model: modelClass.hmsRoomReservation,
    indexes: [
      ['hotel_id', 'starts_at'],
      ['room_id', 'ends_at'],
      ['reservation_id'],
      ['starts_at'],
      ['nights'],
      ['created_at'],
    ],
  },
)

/** What a supplier charges for a hotel. */
export const supplierRates = table('hms_rates', {
  member_id: maker(),
  hotel_id: ref(() => hotels, 'set null'),
  supplier_name: text().notNull(),
  contact_name: text().notNull(),
  contact_phone: code().notNull(),
  amount: money().notNull(),
  from: moment().notNull(),
  to: moment().notNull(),
  meal_plan: text().notNull(),
  notes: text().notNull(),
})

export type HotelRow = typeof hotels.$inferSelect
export type RoomRow = typeof rooms.$inferSelect
export type RateRow = typeof roomRates.$inferSelect
export type PackageRow = typeof packages.$inferSelect
export type TripRow = typeof trips.$inferSelect
export type StayRow = typeof stays.$inferSelect
