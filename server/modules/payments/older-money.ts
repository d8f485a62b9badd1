import { and, eq, inArray, isNotNull, isNull, ne, or } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { areFollowed, bookExchangeDifferences, holdBooks, isWallet, type AccountRow } from '../books'
import { accounts, journalLines, journals } from '../books/tables'
import { baseCurrency } from '../common/exchange-rates'
import { incoming, outgoing, postFlow } from './flows'
import { scheduledPayments, type ExpenseRow, type RevenueRow } from './tables'

// Only for data from before 2026-12-31: the foreign money, checks and installments of a company are brought in line with today's rules.

type Flow = typeof incoming | typeof outgoing

/** Foreign money on accounts of which that is followed, without what an installment has booked. */
const foreignMoney = async (context: Context, flow: Flow, base: string) => {
  const { canceled_at, currency, ga_account_id } = flow.table
  const isFree = flow === incoming ? eq(incoming.table.is_automatic, false) : undefined
  const found: { row: RevenueRow | ExpenseRow; account: AccountRow }[] = await context.db
    .select({ row: flow.table, account: accounts })
    .from(flow.table)
    .innerJoin(accounts, eq(accounts.id, ga_account_id))
    .where(and(or(ne(currency, base), ne(accounts.currency, base)), isNull(canceled_at), isFree))
  const known = new Map(found.map(({ account }) => [account.id, account]))
  const followed = await areFollowed(
    context,
    [...known.values()].filter(account => !isWallet(account)),
  )
  const ids = new Set(followed.map(({ id }) => id))
  return found.filter(({ account }) => ids.has(account.id))
}

/** Marks what has paid no document, and books it again where it counts in another currency by today's rules. */
export const bookOlderMoney = async (context: Context) => {
  await holdBooks(context)
  const { db } = context
  const base = await baseCurrency(context)
  const again = []
  for (const flow of [incoming, outgoing]) {
    const money = await foreignMoney(context, flow, base)
    const stays = ({ row, account }: (typeof money)[number]) =>
      !('payable_id' in row && row.payable_id) && (!account.currency || account.currency === row.currency)
    const staying = money.filter(stays).map(({ row }) => row.id)
    await db
      .update(journalLines)
      .set({ on_account: true })
      .from(journals)
      .innerJoin(flow.table, eq(flow.table.id, journals.source_id))
      .where(
        and(
          eq(journals.id, journalLines.journal_id),
          eq(journals.source_type, flow.type),
          eq(journals.kind, flow.kind),
          among(journals.source_id, staying),
          eq(journalLines.account_id, flow.table.ga_account_id),
        ),
      )
    again.push(...money.filter(one => !stays(one)).map(one => ({ ...one, flow })))
  }
  again.sort((a, b) => a.row.paid_at.getTime() - b.row.paid_at.getTime())
  for (const { flow, row } of again) await postFlow(context, flow, row, true)
  await bookExchangeDifferences(context)
}

/** A check that was collected kept the status "Under Collect", and a discount that was taken back would be granted again. */
export const correctOlderMethods = async ({ db }: Context) => {
  await db
    .update(scheduledPayments)
    .set({ method: 'cash', updated_at: scheduledPayments.updated_at })
    .where(
      and(
        eq(scheduledPayments.status, 'pending'),
        inArray(scheduledPayments.method, ['earned_discount', 'deduction_taxes']),
      ),
    )
  for (const { table } of [incoming, outgoing])
    await db
      .update(table)
      .set({ check_status: 'collectable', updated_at: table.updated_at })
      .where(isNotNull(table.collected_at))
}
