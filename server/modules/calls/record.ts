/*
 * Describes how calls, meeting rooms and call fields are sent to clients. The fields computed here
 * take a whole list of rows and answer one value for each row in the same order, so related data
 * is read once for the list and not once per call. Fields about sales pass through a wrapper that
 * puts null where the caller may not see the sales of that call. The exported types are derived
 * from the records and change with them.
 */
import { modelClass } from '@contract/models'
import { roundMoney } from '@contract/money'
import { and, eq, not, or, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { linesOf } from '../../core/lines'
import { dealt, idsOf, linked, many, one, only, outside, record, type Field, type RecordFrom } from '../../core/record'
import { baseCurrency } from '../common/exchange-rates'
import { tags } from '../common/tables'
import { shortCustomer } from '../customers'
import { attachedFiles } from '../files/record'
import { invoices } from '../invoices/tables'
import { itemRecord } from '../items'
import { items } from '../items/tables'
import { moneyPaid } from '../payments'
import { scheduledPayments } from '../payments/tables'
import { shortProject, shortUnit } from '../real-estates'
import { salesOrders } from '../sales/tables'
import { commentsCount } from '../team/comments'
import { shortMember, type ShortMember } from '../team/members'
import { changeableCalls, seesSalesOf } from './access'
import {
  callFields,
  callItems,
  callParticipants,
  calls,
  callSaleItems,
  callTags,
  callUnits,
  catalogueViews,
  meetingRooms,
  type CallRow,
} from './tables'

export const roomRecord = record(meetingRooms)
export const callFieldRecord = record(callFields)

const itemNames = ['id', 'name', 'code', 'unit', 'price'] as const
const namedItem = only(record(items), itemNames)
/**
 * Takes these two fields over from `itemRecord`, so a catalogue is worked out in the same way in
 * both places. `catalogue_files` goes into the record but is not among the names picked by `only`.
 */
const { catalogue_files, catalogue } = itemRecord.fields
const shownItem = only(record(items, { catalogue_files, catalogue }), [...itemNames, 'catalogue'])

export const saleItems = linesOf(callSaleItems, 'call_id', {
  fields: ['item_id', 'price', 'quantity'],
  // Spreading false adds no key, so a line without faults gives an empty object. A price of 0 with
  // a quantity of 1 passes; a price of -1 with a quantity of 0 gets both messages.
  check: (_context, { price, quantity }) => ({
    ...(price < 0 && { price: 'wrong' }),
    ...(quantity <= 0 && { quantity: 'above_zero' }),
  }),
})

const namedOrder = only(record(salesOrders), ['id', 'model_name', 'code', 'payment_type', 'sales', 'invoice_id'])

/** Null if the caller may not see the sales of that call. */
const ofSales =
  <V>(field: Field<V>): Field<V | null> =>
  async (context, rows: CallRow[], records) =>
    (await field(context, rows, records)).map((value, index) => (seesSalesOf(context, rows[index]) ? value : null))

/** For a cash order everything that has been paid; for installments only those that were completed from the call. */
const collected = async (context: Context, rows: CallRow[]) => {
  // Calls without an order end up with 0, and if no row has an order, the database is not asked at
  // all.
  const selling = rows.filter(({ sales_order_id }) => sales_order_id)
  if (!selling.length) return rows.map(() => 0)
  // Each payment is multiplied by its own rate before adding, so 200 paid at a rate of 1.5 counts
  // as 300. If two calls name the same installment order, each sums just the payments that carry
  // its id; for a cash order both show the full sum.
  const sums = await context.db
    .select({ id: calls.id, sum: sql<number>`sum(${moneyPaid} * ${scheduledPayments.currency_rate})` })
    .from(calls)
    .innerJoin(salesOrders, eq(salesOrders.id, calls.sales_order_id))
    .innerJoin(scheduledPayments, eq(scheduledPayments.order_id, salesOrders.id))
    .where(
      and(
        among(calls.id, idsOf(selling)),
        eq(scheduledPayments.status, 'completed'),
        or(eq(salesOrders.payment_type, 'cash'), eq(scheduledPayments.call_id, calls.id)),
      ),
    )
    .groupBy(calls.id)
  const currency = await baseCurrency(context)
  // The inner joins give no row for a call without a matching payment, hence the 0. Rounding comes
  // after adding, so the rounding errors of single payments cannot pile up.
  return rows.map(({ id }) => roundMoney(Number(sums.find(found => found.id === id)?.sum ?? 0), currency))
}

/** The latest valid document of a kind that was created from the call. */
const issued =
  (type: 'invoices' | 'quotations') =>
  async ({ db }: Context, rows: CallRow[]) => {
    const { id, display_id, targetable_type, targetable_id, is_canceled } = invoices
    // The target's type is compared along with its id, because an id alone could also belong to a
    // target of another kind.
    const found = await db
      .select({ id, display_id, targetable_id })
      .from(invoices)
      .where(
        and(
          eq(targetable_type, modelClass.crmCall),
          among(targetable_id, idsOf(rows)),
          eq(invoices.type, type),
          not(is_canceled),
        ),
      )
      .orderBy(id)
    // The documents arrive sorted by id, so the last one dealt to a call is the newest: of 4 and 9
    // it is 9. This needs the ascending order above. A call without documents gets null.
    return dealt(
      rows,
      found.map(({ targetable_id, ...document }) => [targetable_id, document]),
    ).map(all => all.at(-1) ?? null)
  }

/** The caller took part in somebody else's action. */
const isSupervised: Field<boolean> = ({ member }, _rows, records: (CallRow & { participants: ShortMember[] })[]) =>
  records.map(call => call.representative_id !== member?.id && call.participants.some(({ id }) => id === member?.id))

/**
 * `is_supervised` reads the finished `participants` of the same record, so that field cannot be
 * renamed or dropped alone. A new field that shows anything about sales needs `ofSales` as well,
 * or it would reveal what the other three hide.
 */
export const callRecord = record(calls, {
  customer: one('customer_id', () => shortCustomer),
  representative: one('representative_id', () => shortMember),
  assigned_member: one('assigned_member_id', () => shortMember),
  participants: linked(callParticipants, 'call_id', 'member_id', () => shortMember),
  is_supervised: isSupervised,
  is_of_others: outside(calls, changeableCalls),
  meeting_room: one('meeting_room_id', () => roomRecord),
  items: linked(callItems, 'call_id', 'item_id', () => shownItem),
  real_estate_project: one('real_estate_project_id', () => shortProject),
  real_estate_items: linked(callUnits, 'call_id', 'unit_id', () => shortUnit),
  sale_items: saleItems.field({ item: one('item_id', () => namedItem) }),
  tags: linked(callTags, 'call_id', 'tag_id', () => record(tags)),
  files: attachedFiles(calls),
  call_catalogue_views: many(() => record(catalogueViews, { item: one('item_id', () => namedItem) }), 'call_id'),
  member_comments_count: commentsCount(modelClass.crmCall),
  invoice: issued('invoices'),
  quotation: issued('quotations'),
  sales_amount: ofSales((_context, rows: CallRow[]) => rows.map(({ sales_amount }) => sales_amount)),
  sales_order: ofSales(one('sales_order_id', () => namedOrder)),
  completed_scheduled_payments_sum_amount: ofSales(collected),
})

export type CrmCall = RecordFrom<typeof callRecord>
export type CrmMeetingRoom = RecordFrom<typeof roomRecord>
export type CrmCallField = RecordFrom<typeof callFieldRecord>
