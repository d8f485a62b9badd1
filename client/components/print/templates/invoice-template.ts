import { plainInvoice } from './plain-invoice'

/** The layout for all invoices without another one. */
export const templateSetup = plainInvoice('invoices')
