import { extraTaxes } from '@contract/extra-tax'
import { invoiceDiscountTypes, invoiceTaxTypes, invoiceTypes } from '@contract/invoices'
import { modelClass } from '@contract/models'
import { paymentMethods } from '@contract/payments'
import { paymentTypes } from '@contract/sales-orders'
import { integer, text, type PgTable } from 'drizzle-orm/pg-core'
import { ofBranch } from '../../core/branch-numbers'
import {
  completeRef,
  day,
  email,
  flag,
  json,
  localText,
  longText,
  moment,
  money,
  noon,
  numericRate,
  quantity,
  ref,
  refAbove,
  table,
  unitPrice,
} from '../../core/columns'
import { bankAccounts } from '../books/tables'
import { customerBranches, customers, type ContactPhone } from '../customers/tables'
import { items } from '../items/tables'
import { salesOrders } from '../sales/tables'
import { warehouses } from '../stock/tables'
import { members } from '../team/tables'

const amount = () => money().notNull().default(0)

/**
 * Sales invoices, returns, credit notes and quotations. Amounts that begin with `currency_` are in the document's
 * currency, their twins in the company's. Those of returns are above zero too.
 */
export const invoices = table(
  'invoices',
  {
    ...ofBranch(),
    type: text({ enum: invoiceTypes }).notNull().default('invoices'),
    is_draft: flag(true),
    is_canceled: flag(),
    canceled_at: moment(),
    invoice_date: noon().notNull(),
    due_date: day(),
    /** The customer's own reference of his purchase. */
    po: text(),
    member_id: ref(() => members, 'set null'),

    from_name: text(),
    from_email: email(),
    from_phone: text(),
    from_address: text(),
    client_type: text({ enum: ['customer', 'anonymous'] })
      .notNull()
      .default('customer'),
    customer_id: ref(() => customers),
    customer_branch_id: ref(() => customerBranches, 'set null'),
    to_name: text(),
    to_email: email(),
    to_phone: json<ContactPhone>(),
    to_address: text(),

    /** The record from which it was made: a call, a contract, an order. */
    targetable_type: text(),
    targetable_id: integer(),
    target_type: text({ enum: ['sales', 'maintenance'] })
      .notNull()
      .default('sales'),
    sales_order_id: ref(() => salesOrders, 'set null'),
    /** The service order up to which it charges the counters of its contract. */
    service_order_id: refAbove('set null'),
    /** Of a return or credit note: the invoice whose due it lowers. */
    reference_id: ref((): PgTable => invoices),
    /** Where its automatic note moves the goods. */
    warehouse_id: ref(() => warehouses, 'set null'),

    currency: text().notNull(),
    currency_rate: numericRate().notNull(),
    custom_currency_rate: flag(),
    tax_type: text({ enum: invoiceTaxTypes }).notNull().default('percentage'),
    /** What a new line begins with, as `discount_value` and `price_includes_tax` are. */
    tax_value: amount(),
    price_includes_tax: flag(),
    discount_type: text({ enum: invoiceDiscountTypes }).notNull().default('no'),
    discount_value: amount(),
    total_discount_type: text().notNull().default('none'),
    total_discount_value: unitPrice(),
    extra_tax: text({ enum: extraTaxes }),
    extra_tax_value: amount(),

    currency_subtotal: amount(),
    subtotal: amount(),
    /** Of the lines; the subtotal is without it already. */
    currency_discount: amount(),
    discount: amount(),
    currency_total_discount_amount: amount(),
    total_discount_amount: amount(),
    currency_taxes: amount(),
    taxes: amount(),
    currency_extra_tax_amount: amount(),
    extra_tax_amount: amount(),
    currency_shipping_cost: amount(),
    shipping_cost: amount(),
    currency_total: amount(),
    total: amount(),
    currency_total_cost: amount(),
    total_cost: amount(),

    payment_type: text({ enum: paymentTypes }).notNull().default('installment'),
    pay_starts_at: noon(),
    pay_ends_at: noon(),
    /** Of a draft: what will be collected as it is published. What has been paid is a sum of installments. */
    down_payment: amount(),
    paid_at: noon(),
    payment_method: text({ enum: paymentMethods }),
    bank_account_id: ref(() => bankAccounts, 'set null'),
    payment_notes: text(),

    terms: localText(),
    notes: localText(),
    signature_text: text(),
    /** A drawn one, as a data address. */
    signature_image: longText(),
    template_id: integer(),
    receiver_type: text().notNull().default('B'),
    /** When it was signed as it stands now. */
    eta_submitted_at: moment(),
  },
  {
    model: modelClass.invoice,
    series: 'type',
    indexes: [['type', 'id'], ['invoice_date'], ['targetable_type', 'targetable_id']],
  },
)

completeRef(salesOrders.invoice_id, invoices)

export const invoiceItems = table(
  'invoice_items',
  {
    invoice_id: ref(() => invoices, 'cascade').notNull(),
    position: integer().notNull(),
    item_id: ref(() => items),
    name: text().notNull().default(''),
    description: text(),
    quantity: quantity().notNull(),

    currency_rate: numericRate().notNull(),
    currency_price: unitPrice(),
    price: amount(),
    currency_cost: unitPrice(),
    cost: amount(),
    tax_included: flag(),
    /** A flat tax or discount of another document is a percentage here, which four decimals would not give back. */
    tax_value: unitPrice(),
    currency_tax_amount: amount(),
    tax_amount: amount(),
    discount_value: unitPrice(),
    currency_discount_amount: amount(),
    discount_amount: amount(),
    /** After its own discount and before tax. */
    currency_amount: amount(),
    amount: amount(),
    /** For reports, to the cent: together the lines are the subtotal less the document discount, and the taxes. */
    net_amount: amount(),
    net_tax: amount(),
  },
  { model: modelClass.invoiceItem },
)

/** What was signed as an electronic invoice, and by whom. */
export const invoiceSignatures = table('invoice_signatures', {
  invoice_id: ref(() => invoices, 'cascade').notNull(),
  member_id: ref(() => members, 'set null'),
  document: text().notNull(),
  signature: text().notNull(),
})

export type InvoiceRow = typeof invoices.$inferSelect
