import type { PgColumn } from 'drizzle-orm/pg-core'
import { keysToSeeAll, type Purpose } from '../../core/access'
import type { Context } from '../../core/context'
import { byLedMembers, recordAccess } from '../team/access'
import { invoices } from './tables'

/** Whoever enters the orders of all members writes and keeps their invoices too. */
const forEverybody = ['common_sales_orders_create_all']

/** Storekeepers look up what they hand out and take back, whoever has sold it. */
const storekeeping = ['wsm_modify_delivery_note_transactions', 'wsm_modify_refund_note_transactions']

export const openInvoices = (context: Context, purpose: Purpose) => {
  const reading = purpose === 'view' ? [...keysToSeeAll('invoices'), ...storekeeping] : []
  return recordAccess(context, invoices.member_id, [...forEverybody, ...reading])
}

/** Of the members that a column names, those for whom the caller writes invoices. */
export const invoicesFor = (context: Context, member: PgColumn) => byLedMembers(context, member, forEverybody)
