import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { reportScope } from '../../core/report-scope'
import { accounts } from '../books/tables'
import { expenses } from '../payments/tables'
import { due, isLive, isSale } from './sums'
import { invoices, type InvoiceRow } from './tables'

/**
 * How much of each overpaid invoice was given back, by its id. Money is given back to a customer and not for a document,
 * so it settles what was overpaid in its currency, the oldest invoice first. Only returns make an invoice overpaid.
 */
export const givenBackOn = async (context: Context, overpaid: InvoiceRow[]): Promise<Map<number, number>> => {
  if (!overpaid.length) return new Map()
  const parties = [...new Set(overpaid.map(({ customer_id }) => customer_id ?? 0))]
  const party = sql`coalesce(${invoices.customer_id}, 0)`
  const over = sql`sum(-due) over (partition by party, currency order by invoice_date, id)`
  const found = await reportScope(context, []).rows(sql<{ id: number; amount: number }>`
    select id, greatest(0, least(-due, given - earlier)) as amount
    from (
      select id, party, currency, due, ${over} + due as earlier
      from (
        select ${invoices.id}, ${party} as party, ${invoices.currency}, ${invoices.invoice_date}, ${due} as due from ${invoices}
        where ${isSale} and ${party} = any(${sql.param(parties)}::int[])
          and ${invoices.id} in (select reference_id from ${invoices} where ${isLive} and reference_id is not null)
      ) returned where due < 0
    ) overpaid join (
      select coalesce(targetable_id, 0) as party, ${expenses.currency}, sum(amount) as given
      from ${expenses} join ${accounts} on ${accounts.id} = ga_account_id and (targetable_type = ${modelClass.customer} or role = 'walkIn')
      where canceled_at is null group by 1, 2
    ) refunds using (party, currency)
`)
  return new Map(found.map(({ id, amount }) => [id, amount]))
}
