/*
 * Defines the tables for purchase requests, invoices, orders and returns, and for their lines. The
 * three kinds of documents share one set of columns, and their line tables come from one function,
 * so code written for one kind can handle the others. Invoices and orders add delivery columns and
 * a few of their own. An invoice can point to a receiving note, and an order to the request behind
 * it.
 */
import { extraTaxes } from '@contract/extra-tax'
import { modelClass } from '@contract/models'
import type { PaymentMethod } from '@contract/payments'
import * as words from '@contract/purchases'
import { integer, text, type PgTable } from 'drizzle-orm/pg-core'
import { ofBranch } from '../../core/branch-numbers'
import { day, flag, json, moment, money, noon, numericRate, quantity, ref, table } from '../../core/columns'
import { items } from '../items/tables'
import { stockTransactions } from '../stock/tables'
import { suppliers } from '../suppliers/tables'
import { members } from '../team/tables'

export const purchaseRequests = table('pms_requests', {
  type: text({ enum: words.purchaseRequestTypes }).notNull(),
  status: text({ enum: ['pending', 'completed'] })
    .notNull()
    .default('pending'),
  notes: text(),
  member_id: ref(() => members, 'set null'),
})

/**
 * Lines are deleted with their request. The position keeps their order, which a table does not
 * guarantee by itself.
 */
export const purchaseRequestItems = table('pms_request_items', {
  request_id: ref(() => purchaseRequests, 'cascade').notNull(),
  position: integer().notNull(),
  item_id: ref(() => items),
  quantity: quantity().notNull().default(0),
})

/**
 * Just the method is required, so the default of { method: 'cash' } on a new document is complete.
 */
export interface AdvanceDetails {
  method: PaymentMethod
  check_number?: string | null
  treasury_id?: number | null
  bank_account_id?: number | null
  is_bank?: boolean
}

/** Additional costs for an invoice's goods that were charged by others than the supplier. */
export interface Settlement {
  shipping_cost: number
  other_cost: number
  /**
   * The settlement has its own currency and rate, because these costs need not be in the invoice's
   * currency.
   */
  currency: string
  currency_rate: number
  created_at: string
}

/**
 * A function, so that each column gets its own builder. Amounts start at 0 and are never null,
 * which lets sums and differences do without null checks.
 */
const amount = () => money().notNull().default(0)

/** Amounts are in the document's currency. The same names with `currency_` are in the company's. */
const documentColumns = () => ({
  ...ofBranch(),
  member_id: ref(() => members, 'set null'),
  supplier_id: ref(() => suppliers).notNull(),
  invoice_number: text(),
  start_date: noon().notNull(),
  is_draft: flag(true),
  canceled_at: moment(),
  notes: text(),
  terms: text(),

  currency: text().notNull(),
  currency_rate: numericRate().notNull(),
  percentage_discount: flag(),
  discount_value: amount(),
  shipping_cost: amount(),
  other_cost: amount(),
  extra_tax: text({ enum: extraTaxes }),
  percentage_adv_payment: flag(),
  adv_payment_value: amount(),
  adv_payment_paid: flag(),
  adv_payment_details: json<AdvanceDetails>().notNull().default({ method: 'cash' }),

  subtotal: amount(),
  discount_amount: amount(),
  total_discount: amount(),
  total_tax: amount(),
  extra_tax_amount: amount(),
  total: amount(),
  adv_payment_amount: amount(),
  currency_subtotal: amount(),
  currency_discount: amount(),
  currency_tax: amount(),
  currency_extra_tax: amount(),
  currency_shipping_cost: amount(),
  currency_other_cost: amount(),
  currency_total: amount(),
  currency_adv_payment: amount(),
})

/**
 * Makes a table with the shared columns alone. Returns use it directly, and its result type
 * describes what all three documents have in common.
 */
const documentTable = (name: string, model: string) =>
  table(name, documentColumns(), { model, indexes: [['start_date']] })

/** The common table of invoices, orders and returns. */
export type DocumentTable = ReturnType<typeof documentTable>

/**
 * For invoices and orders. Returns have neither column, so shared code cannot count on them.
 */
const deliveryColumns = () => ({ due_days: integer().notNull().default(0), delivered_at: day() })

/**
 * The name is widened to string, as it is in documentTable. A literal name would become part of
 * the table's type and set it apart from DocumentTable. Deleting the receiving note clears
 * reference_id but keeps the invoice, and settlement is null until other costs are entered.
 */
export const purchaseInvoices = table(
  'pms_invoices' as string,
  {
    ...documentColumns(),
    ...deliveryColumns(),
    payment_type: text({ enum: words.purchasePaymentTypes }).notNull(),
    custom_currency_rate: flag(),
    /** The receiving note from which it was created. */
    reference_type: text({ enum: [modelClass.wsmTransaction] }),
    reference_id: ref(() => stockTransactions, 'set null'),
    settlement: json<Settlement>(),
  },
  { model: modelClass.pmsInvoice, indexes: [['start_date']] },
)

/**
 * An order outlives its request: deleting the request just empties request_id. Stage and priority
 * have defaults, so a plain order starts as pending and normal.
 */
export const purchaseOrders = table(
  'pms_purchase_orders' as string,
  {
    ...documentColumns(),
    ...deliveryColumns(),
    stage: text({ enum: words.purchaseOrderStages }).notNull().default('pending'),
    priority: text({ enum: words.purchaseOrderPriorities }).notNull().default('normal'),
    delivery_date: day(),
    request_id: ref(() => purchaseRequests, 'set null'),
  },
  { model: modelClass.pmsPurchaseOrder },
)

export const purchaseReturns = documentTable('pms_bounce_invoices', modelClass.pmsBounceInvoice)

/**
 * The parent column is called invoice_id for orders and returns too, so that one query can serve
 * the different kinds of lines. Deleting a document deletes its lines. A line without an item
 * relies on its name, which is an empty text rather than null when not given.
 */
const lineTable = (name: string, documents: PgTable, model?: string) =>
  table(
    name,
    {
      invoice_id: ref(() => documents, 'cascade').notNull(),
      position: integer().notNull(),
      /** Empty for a line that is only a text, such as freight. */
      item_id: ref(() => items),
      name: text().notNull().default(''),
      description: text(),
      expires_at: day(),
      price: amount(),
      quantity: quantity().notNull(),
      percentage_discount: flag(),
      discount_value: amount(),
      percentage_tax: flag(),
      tax_value: amount(),

      cost: amount(),
      total_amount: amount(),
      discount_amount: amount(),
      tax_amount: amount(),
      taxed_price: amount(),
      currency_cost: amount(),
      currency_price: amount(),
      currency_total_amount: amount(),
      currency_discount: amount(),
      currency_tax: amount(),
      currency_taxed_price: amount(),
    },
    { model },
  )

export type LineTable = ReturnType<typeof lineTable>

/**
 * The invoice lines are the ones that get a model; the other two line tables are created without
 * it.
 */
export const purchaseInvoiceItems = lineTable('pms_invoice_items', purchaseInvoices, modelClass.pmsInvoiceItem)
export const purchaseOrderItems = lineTable('pms_purchase_order_items', purchaseOrders)
export const purchaseReturnItems = lineTable('pms_bounce_invoice_items', purchaseReturns)

/**
 * Holds the shared columns alone, so a function that takes it accepts rows of invoices, orders and
 * returns. Code that needs due_days, stage or settlement has to take one of the two narrower types
 * below.
 */
export type DocumentRow = DocumentTable['$inferSelect']
export type InvoiceRow = typeof purchaseInvoices.$inferSelect
export type OrderRow = typeof purchaseOrders.$inferSelect
