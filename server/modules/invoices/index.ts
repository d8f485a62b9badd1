/*
 * Assembles the invoices app from its endpoints, sample data and field names, and re-exports what
 * other apps use. Accounting and billed orders are imported for their effect on loading alone, so
 * removing those lines would drop them silently.
 */
import { defineApp } from '../../core/app-module'
import './accounting'
import './billed-orders'
import formData from './form-data'
import invoices from './invoices'
import { placeRests, renewOlder, tieOlder } from './older'
import reports from './reports'
import { sample } from './seed'
import sending from './sending'
import { fieldNames } from './texts'

// What apps further up use of the invoices.
export { defineInvoiceOrigin } from './check'
export { findInvoice, isPublished, returnsOf } from './documents'
export { invoicedLines } from './facts'
export { invoicesPath } from './invoices'
export type { InvoiceLine } from './lines'
export { partsToBill } from './repairs'
export { due, inBase, isReturned, isSale, paid, paymentStatus, returned } from './sums'

/**
 * The keys under `needs` are names that `defineApp` receives, each with its function.
 */
export default defineApp({
  endpoints: [...invoices, ...sending, ...formData, ...reports],
  needs: { rests_of_returns: placeRests, settled_without_money: renewOlder, lines_sold: tieOlder },
  sample,
  fieldNames,
})
