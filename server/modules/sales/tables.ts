import { extraTaxes } from '@contract/extra-tax'
import { modelClass } from '@contract/models'
import {
  invoicePeriodMonths,
  orderDiscountTypes,
  orderTaxTypes,
  paymentTypes,
  type InvoicePeriod,
} from '@contract/sales-orders'
import { sql } from 'drizzle-orm'
import { integer, numeric, text, type PgTable } from 'drizzle-orm/pg-core'
import {
  completeRef,
  day,
  flag,
  json,
  list,
  moment,
  money,
  noon,
  numericRate,
  olderRows,
  quantity,
  ref,
  refAbove,
  table,
  unitPrice,
} from '../../core/columns'
import { branches } from '../common/tables'
import { customers } from '../customers/tables'
import { items } from '../items/tables'
import { stockTransactions, warehouses } from '../stock/tables'
import { members } from '../team/tables'

const amount = () => money().notNull().default(0)

/** Amounts whose name begins with `currency_` are in the order's currency, all others in the company's. */
export const salesOrders = table(
  'sales_orders',
  {
    number: integer().notNull(),
    code: text(),
    branch_id: ref(() => branches).notNull(),
    /** The representative of its call, or else the member who has entered it. */
    member_id: ref(() => members, 'set null'),
    customer_id: ref(() => customers).notNull(),
    /** The record for which it was created. */
    saleable_type: text(),
    saleable_id: integer(),
    /** The first call that was linked to it. */
    call_id: refAbove('set null'),
    /** Its invoice, while the invoice is published and not canceled. */
    invoice_id: refAbove('set null'),
    /** The subscription that the order has started, or of which it is a renewal. */
    subscription_id: ref((): PgTable => salesSubscriptions, 'set null'),
    /** Whether it was created for a later period of a subscription. */
    is_renewal: olderRows(
      flag(),
      sql`subscription_id is not null and not exists (select 1 from sales_subscriptions where order_id = sales_orders.id)`,
    ),
    /**
     * The start of its subscription at the last renewal, and the first day of the last renewed period. Both stay when
     * the subscription is deleted, so that a new subscription does not charge a period again.
     */
    renewed_from: olderRows(day(), sql`(select starts_at from sales_subscriptions where order_id = sales_orders.id)`),
    renewed_on: olderRows(day(), sql`(select renewed_on from sales_subscriptions where order_id = sales_orders.id)`),
    warehouse_id: ref(() => warehouses, 'set null'),
    source: text(),
    notes: text(),

    currency: text().notNull(),
    currency_rate: numericRate().notNull(),
    discount_type: text({ enum: orderDiscountTypes }).notNull().default('no'),
    /** Default value for new lines, like `tax_value`. */
    discount_value: amount(),
    tax_type: text({ enum: orderTaxTypes }).notNull().default('no'),
    tax_value: amount(),
    extra_tax: text({ enum: extraTaxes }),
    extra_tax_value: amount(),
    payment_type: text({ enum: paymentTypes }).notNull().default('cash'),
    pay_starts_at: noon(),
    pay_ends_at: noon(),

    discount_total: amount(),
    tax_total: amount(),
    extra_tax_amount: amount(),
    currency_sales: amount(),
    sales: amount(),
    extra_cost: amount(),
    /** The costs of its lines plus its extra costs. */
    total_cost: amount(),
  },
  { model: modelClass.salesOrder, indexes: [['created_at']], unique: [['number']] },
)

completeRef(stockTransactions.sales_order_id, salesOrders)
completeRef(customers.first_order_id, salesOrders)

export const salesOrderItems = table(
  'sales_order_items',
  {
    order_id: ref(() => salesOrders, 'cascade').notNull(),
    position: integer().notNull(),
    itemizable_type: text(),
    itemizable_id: integer(),
    /** The same as `itemizable_id` if the line is an item of the catalog. */
    item_id: ref(() => items),
    name: text().notNull().default(''),
    description: text(),
    quantity: quantity().notNull(),
    /** A line can be entered as a number of packs. Each pack has `unit_capacity` units. */
    unit_capacity: quantity().notNull().default(0),
    unit_amount: quantity().notNull().default(0),

    currency_rate: numericRate().notNull(),
    currency_price: unitPrice(),
    price: unitPrice(),
    currency_cost: unitPrice(),
    cost: amount(),
    tax_included: flag(),
    /**
     * A fixed tax from a quotation is stored here as a percentage. Four decimals would not be enough to work out the
     * amount again.
     */
    tax_value: unitPrice(),
    currency_tax_total: amount(),
    tax_total: amount(),
    discount_value: unitPrice(),
    currency_discount_total: amount(),
    discount_total: amount(),
    /** After the discount and before tax. */
    currency_total_amount: amount(),
    total_amount: amount(),
    /**
     * For reports, rounded to cents. Those of all lines add up to what the order comes to without tax, and to its tax.
     */
    net_amount: olderRows(
      amount(),
      sql`coalesce((select sales_order_items.total_amount * (sales - orders.tax_total + extra_tax_amount) / nullif((
          select sum(total_amount) from sales_order_items other where other.tenant_id = orders.tenant_id and other.order_id = orders.id), 0)
        from sales_orders orders where orders.tenant_id = sales_order_items.tenant_id and orders.id = order_id), 0)`,
    ),
    net_tax: olderRows(amount(), sql`tax_total`),
    /** Its share of the order, by amounts with tax. */
    share: numeric({ precision: 13, scale: 12, mode: 'number' }).notNull(),
    commission: amount(),
  },
  { model: modelClass.salesOrderItem, indexes: [['itemizable_type', 'itemizable_id']] },
)

/** The list of costs that a sale can have besides its goods. */
export const salesCosts = table('sales_costs', { name: text().notNull(), default_cost: money().notNull() })

export const salesOrderCosts = table('sales_order_costs', {
  order_id: ref(() => salesOrders, 'cascade').notNull(),
  cost_id: ref(() => salesCosts).notNull(),
  cost_amount: money().notNull(),
})

export const salesSubscriptions = table(
  'sales_subscriptions',
  {
    order_id: ref((): PgTable => salesOrders, 'cascade').notNull(),
    starts_at: day().notNull(),
    ends_at: day().notNull(),
    invoice_period: text({ enum: Object.keys(invoicePeriodMonths) as [InvoicePeriod, ...InvoicePeriod[]] }).notNull(),
  },
  { unique: [['order_id']] },
)

export const salesOffers = table('sales_offers', {
  name: text().notNull(),
  /**
   * Whether a line must reach the required quantity or amount alone, or together with earlier purchases in the period.
   */
  type: text({ enum: ['on_time', 'full_period'] })
    .notNull()
    .default('on_time'),
  starts_at: moment().notNull(),
  ends_at: moment().notNull(),
})

/** The discount in percent from this quantity or amount on. */
export interface OfferSlice {
  target_value: number
  discount_value: number
}

export const offerGroups = table('sales_offer_groups', {
  offer_id: ref(() => salesOffers, 'cascade').notNull(),
  name: text().notNull(),
  target: text({ enum: ['qty', 'amount'] })
    .notNull()
    .default('qty'),
  slices: list<OfferSlice>(),
})

export const offerItems = table(
  'sales_offer_items',
  { group_id: ref(() => offerGroups, 'cascade').notNull(), item_id: ref(() => items, 'cascade').notNull() },
  { unique: [['group_id', 'item_id']] },
)

/** Documents that were created one from another. Customer and member are those of the first document. */
export const transactionChains = table(
  'transaction_chains',
  { customer_id: ref(() => customers, 'set null'), member_id: ref(() => members, 'set null') },
  { indexes: [['created_at']] },
)

/** The badges that a chain shows for a document. Fields that are left out have no badge. */
export interface LinkState {
  status?: string
  approved_at?: Date | null
}

export const chainLinks = table(
  'transaction_chain_links',
  {
    chain_id: ref(() => transactionChains, 'cascade').notNull(),
    reference_type: text().notNull(),
    reference_id: integer().notNull(),
    reference: json<LinkState>().notNull().default({}),
    customer_id: ref(() => customers, 'set null'),
  },
  { unique: [['reference_type', 'reference_id']] },
)

export type OrderRow = typeof salesOrders.$inferSelect
export type OrderLineRow = typeof salesOrderItems.$inferSelect
export type SubscriptionRow = typeof salesSubscriptions.$inferSelect
