import { or } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { keysToSeeAll, type Purpose } from '../../core/access'
import type { Caller, Context } from '../../core/context'
import { historyOf } from '../customers'
import { byAskedMembers, byLedMembers } from '../team/access'
import { invoices } from './tables'

// Who may see and change which documents.

/** With this right a member enters orders for all members, so he can also write and change their invoices. */
const forEverybody = ['common_sales_orders_create_all']

/** Storekeepers can see every document whose goods they hand out or take back, whoever has sold them. */
const storekeeping = ['wsm_modify_delivery_note_transactions', 'wsm_modify_refund_note_transactions']

const reading = [...forEverybody, ...keysToSeeAll('invoices'), ...storekeeping]

/** Whoever looks after a customer reads all his invoices, but only their own members change them. */
export const openInvoices = (caller: Caller, purpose: Purpose) => {
  const own = byLedMembers(caller, invoices.member_id, purpose === 'view' ? reading : forEverybody)
  return own && purpose === 'view' ? or(own, historyOf(caller, invoices)) : own
}

/** What a list of invoices shows of a team or of chosen members. */
export const invoicesOfTeam = (context: Context) => byAskedMembers(context, invoices.member_id, reading)

/** Limits a column with members to those for whom the caller can write invoices. */
export const invoicesFor = (context: Caller, member: PgColumn) => byLedMembers(context, member, forEverybody)
