import { modelClass } from '@contract/models'
import { roundMoney } from '@contract/money'
import { sql, type SQLWrapper } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { reportScope } from '../../core/report-scope'
import { accounts } from '../books/tables'
import { expenses } from '../payments/tables'
import { due, isLive, isSale } from './sums'
import { invoices, type InvoiceRow } from './tables'

/** Money that was given back to customers, by currency. All sales without a customer have the `party` 0. */
export const refunds = (where: SQLWrapper = sql`true`) => sql`(
  select coalesce(targetable_id, 0) as party, ${expenses.currency}, sum(amount) as given, sum(amount * ${expenses.currency_rate}) as worth
  from ${expenses} join ${accounts} on ${accounts.id} = ga_account_id and (targetable_type = ${modelClass.customer} or role = 'walkIn')
  where canceled_at is null and amount > 0 and ${where} group by 1, 2)`

/**
 * How much of each overpaid invoice was given back, by its id. Money is given back to a customer and not for a document,
 * so it settles what was overpaid in its currency, the oldest invoice first. What it leaves settles, by its worth, what
 * was overpaid in others. Only returns make an invoice overpaid.
 */
export const givenBackOn = async (context: Context, overpaid: InvoiceRow[]): Promise<Map<number, number>> => {
  if (!overpaid.length) return new Map()
  const parties = [...new Set(overpaid.map(({ customer_id }) => customer_id ?? 0))]
  const party = sql`coalesce(${invoices.customer_id}, 0)`
  const found = await reportScope(context, []).rows(sql<{ id: number; currency: string; amount: number }>`
    with overpaid as (
      select *, sum(due) over (partition by party, currency order by invoice_date, id) - due as earlier from (
        select ${invoices.id}, ${party} as party, ${invoices.currency}, ${invoices.currency_rate} as rate, ${invoices.invoice_date}, -${due} as due
        from ${invoices}
        where ${isSale} and ${party} = any(${sql.param(parties)}::int[])
          and ${invoices.id} in (select reference_id from ${invoices} where ${isLive} and reference_id is not null)
      ) returned where due > 0
    ), refunds as ${refunds()}, settled as (
      select overpaid.*, greatest(0, least(due, coalesce(given, 0) - earlier)) as own
      from overpaid left join refunds using (party, currency)
    ), spare as (
      select party, sum((given - coalesce(used, 0)) * worth / given) as spare
      from refunds left join (select party, currency, sum(own) as used from settled group by 1, 2) own using (party, currency) group by 1
    )
    select id, currency, own + greatest(0, least(open, coalesce(spare, 0) - earlier_open)) / rate as amount
    from (
      select *, (due - own) * rate as open,
        sum((due - own) * rate) over (partition by party order by invoice_date, id) - (due - own) * rate as earlier_open
      from settled
    ) settled left join spare using (party)`)
  return new Map(found.map(({ id, currency, amount }) => [id, roundMoney(amount, currency)]))
}
