import type { PgColumn } from 'drizzle-orm/pg-core'
import { keysToSeeAll, type Purpose } from '../../core/access'
import type { Context } from '../../core/context'
import { byLedMembers, recordAccess } from '../team/access'
import { invoices } from './tables'

/** With this right a member enters orders for all members, so he can also write and change their invoices. */
const forEverybody = ['common_sales_orders_create_all']

/** Storekeepers can see every document whose goods they hand out or take back, whoever has sold them. */
const storekeeping = ['wsm_modify_delivery_note_transactions', 'wsm_modify_refund_note_transactions']

export const openInvoices = (context: Context, purpose: Purpose) => {
  const reading = purpose === 'view' ? [...keysToSeeAll('invoices'), ...storekeeping] : []
  return recordAccess(context, invoices.member_id, [...forEverybody, ...reading])
}

/** Limits a column with members to those for whom the caller can write invoices. */
export const invoicesFor = (context: Context, member: PgColumn) => byLedMembers(context, member, forEverybody)
