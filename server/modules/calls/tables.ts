import { actionTypes, callResults, type ResultData } from '@contract/crm'
import { modelClass } from '@contract/models'
import { integer, text } from 'drizzle-orm/pg-core'
import { completeRef, flag, json, moment, money, quantity, ref, refAbove, secret, table } from '../../core/columns'
import type { GeoPoint } from '../../core/places'
import { ownFieldColumns } from '../common/own-fields'
import { tags } from '../common/tables'
import { customers } from '../customers/tables'
import { items } from '../items/tables'
import { scheduledPayments } from '../payments/tables'
import { realEstateItems, realEstateProjects } from '../real-estates/tables'
import { salesOrders } from '../sales/tables'
import { members } from '../team/tables'

export const meetingRooms = table('meeting_rooms', { name: text().notNull(), enabled: flag(true) })

export const callFields = table(
  'call_fields',
  ownFieldColumns(['text', 'email', 'number', 'select', 'date', 'textarea']),
)

/** Calls, visits and meetings. All of them are a member's actions with a customer. */
export const calls = table(
  'calls',
  {
    customer_id: ref(() => customers).notNull(),
    representative_id: ref(() => members).notNull(),
    /** The member who takes over the follow-up. */
    assigned_member_id: ref(() => members, 'set null'),
    action_type: text({ enum: actionTypes }).notNull().default('call'),
    is_visit: flag(),
    visit_type: text(),
    location: json<GeoPoint>(),
    meeting_room_id: ref(() => meetingRooms, 'set null'),
    /** In seconds. */
    duration: integer().notNull().default(0),

    result: text({ enum: callResults }).notNull(),
    result_data: json<ResultData>().notNull().default({}),
    /** The reason from `result_data`. Reports group by it. */
    reason: text(),
    notes: text(),
    /** How likely a sale is, in percent. */
    possibility: integer().notNull().default(0),
    forecasted_sales: money().notNull().default(0),
    custom: json<Record<string, unknown>>().notNull().default({}),

    delivery_at: moment(),
    wait_listed: flag(),
    /** `delivery_at`, or else the date from `result_data`. */
    follow_up_at: moment(),
    /** The same as `follow_up_at`, until a later action with the customer completes or replaces the follow-up. */
    open_follow_up_at: secret(moment()),

    /** The total of its sale items. It becomes a sale only through an order. */
    sales_amount: money().notNull().default(0),
    sales_order_id: ref(() => salesOrders, 'set null'),
    lead_id: refAbove('set null'),
    real_estate_project_id: ref(() => realEstateProjects, 'set null'),
    link_call_log_id: refAbove('set null'),
  },
  { model: modelClass.crmCall, indexes: [['created_at'], ['open_follow_up_at']] },
)

for (const column of [customers.first_call_id, customers.last_call_id, salesOrders.call_id, scheduledPayments.call_id])
  completeRef(column, calls)

const ofCall = () => ({ call_id: ref(() => calls, 'cascade').notNull() })

/** The items that were talked about. */
export const callItems = table(
  'call_items',
  { ...ofCall(), item_id: ref(() => items, 'cascade').notNull() },
  { unique: [['call_id', 'item_id']] },
)

/** The units of real estate that were talked about. */
export const callUnits = table(
  'call_units',
  { ...ofCall(), unit_id: ref(() => realEstateItems, 'cascade').notNull() },
  { unique: [['call_id', 'unit_id']] },
)

export const callSaleItems = table('call_sale_items', {
  ...ofCall(),
  position: integer().notNull(),
  item_id: ref(() => items).notNull(),
  price: money().notNull().default(0),
  quantity: quantity().notNull(),
})

export const callTags = table(
  'call_tags',
  { ...ofCall(), tag_id: ref(() => tags, 'cascade').notNull() },
  { unique: [['call_id', 'tag_id']] },
)

export const callParticipants = table(
  'call_participants',
  { ...ofCall(), member_id: ref(() => members, 'cascade').notNull() },
  { unique: [['call_id', 'member_id']] },
)

/** How long the customer was shown an item's catalog. */
export const catalogueViews = table('call_catalogue_views', {
  ...ofCall(),
  item_id: ref(() => items, 'cascade').notNull(),
  seconds: integer().notNull().default(0),
  date: moment().notNull(),
})

export type CallRow = typeof calls.$inferSelect
