/*
 * Reacts to updated records that own accounts: a new currency makes it post the uncanceled
 * revenues and expenses on the existing account again.
 */
import { and, eq, isNull } from 'drizzle-orm'
import { kindOf } from '../../core/columns'
import { onRecordEvent } from '../../core/events'
import { existingAccount, isWallet, ownsAccounts } from '../books'
import { incoming, outgoing, postFlow } from './flows'
import type { ExpenseRow, RevenueRow } from './tables'

// Whoever gets another currency has his money on account booked as if he had always had it.

onRecordEvent(async (context, { name, table, record, changes }) => {
  const type = kindOf(table)
  if (name !== 'updated' || !changes.currency || !ownsAccounts(type)) return
  const account = await existingAccount(context, { type, id: record.id })
  if (!account || isWallet(account)) return
  for (const flow of [incoming, outgoing]) {
    const { canceled_at, ga_account_id, paid_at, id } = flow.table
    const rows: (RevenueRow | ExpenseRow)[] = await context.db
      .select()
      .from(flow.table)
      .where(and(eq(ga_account_id, account.id), isNull(canceled_at)))
      .orderBy(paid_at, id)
    // `true` has the currency on account chosen again instead of kept. Rows are posted one after
    // another, the oldest first, with the id deciding between equal times.
    for (const row of rows) await postFlow(context, flow, row, true)
  }
})
