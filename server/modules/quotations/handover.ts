import { statusesAfterAcceptance } from '@contract/quotations'
import { and, eq, notInArray } from 'drizzle-orm'
import { among } from '../../core/columns'
import { raise } from '../../core/events'
import { idsOf } from '../../core/record'
import { passOnApprovals } from '../approvals/turns'
import { handsOver } from '../team/handover'
import { quotationRecord } from './record'
import { customerQuotations as quotations } from './tables'

/** What was offered stays as it was approved, so nobody is asked again. What was accepted stays named after who has sold it. */
handsOver(quotations.member_id, async (context, from, to) => {
  const open = notInArray(quotations.status, [...statusesAfterAcceptance, 'refused'])
  const rows = await context.db
    .select()
    .from(quotations)
    .where(and(eq(quotations.member_id, from), open))
    .for('update')
  if (!rows.length) return
  const given = await context.db
    .update(quotations)
    .set({ member_id: to })
    .where(among(quotations.id, idsOf(rows)))
    .returning()
  const former = new Map(rows.map(row => [row.id, row]))
  for (const record of await quotationRecord.complete(context, given))
    await raise(context, { name: 'updated', table: quotations, record, before: former.get(record.id) })
  // Nobody approves his own, so somebody else is asked in his place.
  await passOnApprovals(context, to)
})
