import { extraTaxes } from '@contract/extra-tax'
import { invoiceDiscountTypes, invoiceTaxTypes, invoiceTypes } from '@contract/invoices'
import { modelClass } from '@contract/models'
import { paymentMethods } from '@contract/payments'
import { paymentTypes } from '@contract/sales-orders'
import { sql } from 'drizzle-orm'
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
  olderRows,
  quantity,
  ref,
  refAbove,
  secret,
  table,
  unitPrice,
} from '../../core/columns'
import { bankAccounts } from '../books/tables'
import { customerBranches, customers, type ContactPhone } from '../customers/tables'
import { items } from '../items/tables'
import { salesOrderItems, salesOrders } from '../sales/tables'
import { warehouses } from '../stock/tables'
import { members } from '../team/tables'

const amount = () => money().notNull().default(0)

/**
 * Sales invoices, returns, credit notes and quotations. Amounts whose name begins with `currency_` are in the
 * document's currency; the same names without it are in the company's. Amounts of returns are above zero too.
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
    /** The customer's own number for his purchase. */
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

    /** The record from which the invoice was created: a call, a contract or an order. */
    targetable_type: text(),
    targetable_id: integer(),
    target_type: text({ enum: ['sales', 'maintenance'] })
      .notNull()
      .default('sales'),
    sales_order_id: ref(() => salesOrders, 'set null'),
    /** For maintenance contracts: the last service order whose counter readings are charged by this invoice. */
    service_order_id: refAbove('set null'),
    /** For how many months of a maintenance contract it charges the price. A price for the whole contract counts as one. */
    service_months: olderRows(
      integer().notNull().default(0),
      sql`case when type = 'invoices' and targetable_type like '%AfsServiceContract' then coalesce((
        select case when amount_type = 'monthly' and invoicing_period = 'quarter' then 3 end
        from afs_contracts where afs_contracts.id = targetable_id), 1) else 0 end`,
    ),
    /** After how many months of the contract the period begins that it charges. */
    service_from: integer().notNull().default(0),
    /** For returns and credit notes: the invoice whose due amount they reduce. */
    reference_id: ref((): PgTable => invoices),
    /** The warehouse for its automatic note. */
    warehouse_id: ref(() => warehouses, 'set null'),

    currency: text().notNull(),
    currency_rate: numericRate().notNull(),
    custom_currency_rate: flag(),
    tax_type: text({ enum: invoiceTaxTypes }).notNull().default('percentage'),
    /** Default value for new lines, like `discount_value` and `price_includes_tax`. */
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
    /** The discounts of the lines. The subtotal is already without them. */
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
    /**
     * Only for drafts: the amount that will be collected when the invoice is published. Actual payments are the sum of
     * its installments.
     */
    down_payment: amount(),
    paid_at: noon(),
    payment_method: text({ enum: paymentMethods }),
    bank_account_id: ref(() => bankAccounts, 'set null'),
    payment_notes: text(),

    terms: localText(),
    notes: localText(),
    signature_text: text(),
    /** A drawn signature, as a data URL. */
    signature_image: longText(),
    template_id: integer(),
    receiver_type: text().notNull().default('B'),
    /**
     * Only for data from before 2026-12-30: its discounts, taxes and exchange differences are booked on the days of its payments, and
     * stay there.
     */
    is_older: secret(olderRows(flag(), sql`not is_draft and not is_canceled`)),
    /** When the present version was signed. */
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
    /** The order of its invoice. Reports look for the lines of orders here, too. */
    order_id: olderRows(
      ref(() => salesOrders, 'set null'),
      sql`(select sales_order_id from invoices where invoices.tenant_id = invoice_items.tenant_id and invoices.id = invoice_id)`,
    ),
    /** The line of its order that it bills. */
    order_line_id: ref(() => salesOrderItems, 'set null'),
    /** Of a return or credit note: the line of its invoice that it takes back. */
    sale_line_id: ref((): PgTable => invoiceItems, 'set null'),
    /** The service order whose parts it bills. These have left the stock by the notes of their repair. */
    service_order_id: refAbove('set null'),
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
    /**
     * A fixed tax or discount of the original document is stored here as a percentage. Four decimals would not be
     * enough to work out the amount again.
     */
    tax_value: unitPrice(),
    currency_tax_amount: amount(),
    tax_amount: amount(),
    discount_value: unitPrice(),
    currency_discount_amount: amount(),
    discount_amount: amount(),
    /** After the line's own discount and before tax. */
    currency_amount: amount(),
    amount: amount(),
    /**
     * For reports, rounded to cents. The net amounts of all lines add up to the subtotal minus the document's discount;
     * the taxes add up too.
     */
    net_amount: amount(),
    net_tax: amount(),
    /** What the seller of its order earns on it, in the company's currency. */
    commission: olderRows(
      amount(),
      sql`coalesce(net_amount * (
        select sum(ordered.commission) / nullif(sum(ordered.total_amount), 0)
        from invoices sale join sales_order_items ordered on ordered.tenant_id = sale.tenant_id and ordered.order_id = sales_order_id
        where sale.tenant_id = invoice_items.tenant_id and sale.id = invoice_id and sale.type = 'invoices'
          and ordered.item_id = invoice_items.item_id), 0)`,
    ),
    /**
     * Of a credit note: it lowers the price of goods that the customer keeps, so it moves no goods and no cost. Whoever
     * writes the note says so by `goods_come_back`.
     */
    is_price_only: flag(),
    /** Of a maintenance contract's invoice: it charges use beyond the allowance, and not the price of the period. */
    is_excess: olderRows(
      flag(),
      // Until then only the line's text told it, as in "Copier (Extra cost of Black)".
      sql`exists (select from invoices join items on items.id = item_id
        where invoices.id = invoice_id and targetable_type like '%AfsServiceContract'
          and starts_with(invoice_items.name, items.name || ' ('))`,
    ),
  },
  { model: modelClass.invoiceItem },
)

/** The text that was signed as an electronic invoice, and who signed it. */
export const invoiceSignatures = table('invoice_signatures', {
  invoice_id: ref(() => invoices, 'cascade').notNull(),
  member_id: ref(() => members, 'set null'),
  document: text().notNull(),
  signature: text().notNull(),
})

export type InvoiceRow = typeof invoices.$inferSelect
