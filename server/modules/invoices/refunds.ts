import { modelClass } from '@contract/models'
import { roundMoney } from '@contract/money'
import { sql, type SQLWrapper } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { localTime } from '../../core/dates'
import { reportScope } from '../../core/report-scope'
import { accounts } from '../books/tables'
import { expenses, scheduledPayments } from '../payments/tables'
import { due, isLive, isSale, returned } from './sums'
import { invoices, type InvoiceRow } from './tables'

// Money that was given out to customers, and the returns that it settles.

/** Sales without a customer have the `party` 0. */
const givenOut = (where: SQLWrapper) => sql`
  ${expenses} join ${accounts} on ${accounts.id} = ga_account_id and (targetable_type = ${modelClass.customer} or role = 'walkIn')
  where canceled_at is null and amount > 0 and ${where}`

/** Money that was given back to customers, by currency. */
export const refunds = (where: SQLWrapper = sql`true`) => sql`(
  select coalesce(targetable_id, 0) as party, ${expenses.currency}, sum(amount) as given, sum(amount * ${expenses.currency_rate}) as worth
  from ${givenOut(where)} group by 1, 2)`

interface Entry {
  party: number
  currency: string
  rate: number
  day: string
}
interface Return extends Entry {
  /** The invoice. */
  id: number
  amount: number
  /** By how much its invoice is overpaid, and how much money of that the customer gets back. */
  over: number
  credit: number
}
type Refund = Entry & { amount: number }

/** What each return leaves to give back. Returns first lower what is still unpaid. */
const creditsOf = (returns: Return[]) => {
  const left = new Map(returns.map(({ id, over }) => [id, over]))
  const credits = [...returns].reverse().map(back => {
    const over = Math.min(back.amount, left.get(back.id)!)
    left.set(back.id, left.get(back.id)! - over)
    return { ...back, open: (over * back.credit) / back.over }
  })
  return credits.reverse()
}

/**
 * How much of each overpaid invoice was given back, by its id. Money is given back to a customer and not for a document,
 * so it settles what was overpaid until then: first in its currency, the oldest return first, and with the rest, by its
 * worth, in others. What was given back on a day before the goods came was something else, such as money on account.
 * Only returns make an invoice overpaid.
 */
export const givenBackOn = async (context: Context, overpaid: InvoiceRow[]): Promise<Map<number, number>> => {
  if (!overpaid.length) return new Map()
  const parties = sql`any(${sql.param([...new Set(overpaid.map(({ customer_id }) => customer_id ?? 0))])}::int[])`
  const party = sql`coalesce(${invoices.customer_id}, 0)`
  const day = (moment: SQLWrapper) => sql`${localTime(context, moment)}::date::text as day`
  const { rows } = reportScope(context, [])
  const returns = await rows(sql<Return>`
    select sale.*, back.currency_total as amount, ${day(sql`back.invoice_date`)}
    from (
      select ${invoices.id}, ${party} as party, ${invoices.currency}, ${invoices.currency_rate} as rate, -${due} as credit, ${returned} - ${invoices.currency_total}
        + (select sum(amount) from ${scheduledPayments} part where part.invoice_id = ${invoices.id} and status = 'completed') as over
      from ${invoices}
      where ${isSale} and ${party} = ${parties} and ${invoices.id} in (select reference_id from ${invoices} where ${isLive} and reference_id is not null)
    ) sale join ${invoices} back on back.reference_id = sale.id and not back.is_draft and not back.is_canceled
    where credit > 0 order by day, back.id`)
  const given = await rows(sql<Refund>`
    select coalesce(targetable_id, 0) as party, ${expenses.currency}, ${expenses.currency_rate} as rate, amount,
      ${day(expenses.paid_at)}
    from ${givenOut(sql`coalesce(targetable_id, 0) = ${parties}`)} order by day, ${expenses.id}`)

  const [credits, settled] = [creditsOf(returns), new Map<number, number>()]
  for (const refund of given) {
    let left = refund.amount * refund.rate
    const open = credits.filter(credit => credit.party === refund.party && credit.day <= refund.day)
    const isOwn = ({ currency }: Entry) => currency === refund.currency
    for (const credit of [...open.filter(isOwn), ...open.filter(one => !isOwn(one))]) {
      // In the same currency an amount is worth itself, whatever the rates of the two days.
      const rate = isOwn(credit) ? refund.rate : credit.rate
      const amount = Math.min(credit.open, left / rate)
      credit.open -= amount
      left -= amount * rate
      settled.set(credit.id, (settled.get(credit.id) ?? 0) + amount)
    }
  }
  const currencies = new Map(returns.map(({ id, currency }) => [id, currency]))
  return new Map([...settled].map(([id, amount]) => [id, roundMoney(amount, currencies.get(id))]))
}
