/*
 * Moves leads to another representative and records who did it and when. Loading the module
 * registers two hooks: one follows a customer who is given away, the other empties the hands of a
 * member whose work is handed over.
 */
import { and, eq, isNull, ne } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { idsOf } from '../../core/record'
import { updateAll } from '../../core/rows'
import { changeInSteps } from '../../core/tasks'
import { onCustomerGiven } from '../customers'
import { handsOver } from '../team/handover'
import { leadRecord } from './record'
import { leads, type LeadRow } from './tables'

/**
 * `more` is spread last, so a caller can also replace the three fields set here.
 */
export const giveLeads = (context: Context, rows: LeadRow[], to: number, more: Partial<LeadRow> = {}) =>
  updateAll(context, leadRecord, rows, {
    representative_id: to,
    reassign_member_id: context.member?.id ?? null,
    reassigned_at: now(context),
    ...more,
  })

onCustomerGiven(async (context, customer_id, from, to) => {
  const others = from ? eq(leads.representative_id, from) : ne(leads.representative_id, to)
  const origin = and(eq(leads.customer_id, customer_id), others)
  await giveLeads(context, await context.db.select().from(leads).where(origin), to)
})

const handOver = changeInSteps<{ ids: number[]; from: number; to: number }>(
  'hand_over_leads',
  async (context, { ids, from, to }) => {
    // The ids were collected earlier, so the owner is checked again: a lead that has meanwhile
    // gone to somebody else stays there.
    const his = and(among(leads.id, ids), eq(leads.representative_id, from))
    await giveLeads(context, await context.db.select().from(leads).where(his).for('update'), to)
  },
)

handsOver(leads.representative_id, async (context, from, to) => {
  // Leads that are customers are left out; the hook above moves them with their customer.
  const open = and(eq(leads.representative_id, from), isNull(leads.customer_id))
  const rows = await context.db.select({ id: leads.id }).from(leads).where(open)
  await handOver(context, { ids: idsOf(rows) as number[], from, to })
})
