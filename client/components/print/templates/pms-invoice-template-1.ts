/*
 * Prints purchase documents in the plain layout, with the supplier's heading and a count of items.
 */
import { plainInvoice } from './plain-invoice'

export const templateSetup = plainInvoice('pms')
