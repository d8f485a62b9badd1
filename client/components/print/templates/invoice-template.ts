import { plainInvoice } from './plain-invoice'

/** The layout of every invoice that names no other. */
export const templateSetup = plainInvoice('invoices')
