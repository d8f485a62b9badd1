import { or } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { keysToSeeAll, type Purpose } from '../../core/access'
import type { Context } from '../../core/context'
import { historyOf } from '../customers'
import { byLedMembers, recordAccess } from '../team/access'
import { invoices } from './tables'

/** With this right a member enters orders for all members, so he can also write and change their invoices. */
const forEverybody = ['common_sales_orders_create_all']

/** Storekeepers can see every document whose goods they hand out or take back, whoever has sold them. */
const storekeeping = ['wsm_modify_delivery_note_transactions', 'wsm_modify_refund_note_transactions']

/** Whoever looks after a customer reads all his invoices, but only their own members change them. */
export const openInvoices = (context: Context, purpose: Purpose) => {
  const reading = purpose === 'view' ? [...keysToSeeAll('invoices'), ...storekeeping] : []
  const own = recordAccess(context, invoices.member_id, [...forEverybody, ...reading])
  return own && purpose === 'view' ? or(own, historyOf(context, invoices)) : own
}

/** Limits a column with members to those for whom the caller can write invoices. */
export const invoicesFor = (context: Context, member: PgColumn) => byLedMembers(context, member, forEverybody)
