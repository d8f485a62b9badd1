/*
 * Declares rules that must hold between installments, revenues, checks and journals. Four are SQL
 * queries that select whatever breaks a rule, so an empty result means it holds. The last posts
 * all revenues and expenses again, then syncs their documents.
 */
import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { automaticBalance, baseDecimals, defineProof, none, repostsAlike, rowsOf } from '../../testing/proof'
import type { Reference } from '../books'
import { syncPayable } from '.'
import { incoming, outgoing, postFlow } from './flows'

/**
 * Rounds each converted amount before adding, as a rounded total can differ from the sum of
 * rounded rows. Without `coalesce` an empty table would give null, and comparing with null selects
 * nothing.
 */
const uncollected = (table: string) => sql`(
  select coalesce(sum(round(amount * currency_rate, ${baseDecimals})), 0) from ${sql.identifier(table)}
  where not is_collected and canceled_at is null)`

/**
 * An installment of 100 with a discount of 100 moves no money, so even when completed it must have
 * no live revenue. A canceled revenue counts as none, because the join drops it.
 */
export default defineProof({
  invariants: {
    'a completed installment with money has a live revenue, and no other has any': none(sql`
    select part.id from scheduled_payments part left join revenues on revenues.id = revenue_id and canceled_at is null
    where (status = 'completed' and part.amount > discount) <> (revenues.id is not null)`),
    'a revenue is never less than the money of its installments, an automatic one never more': none(sql`
    select revenues.id from revenues left join scheduled_payments part on revenue_id = revenues.id
    where canceled_at is null group by revenues.tenant_id, revenues.id
    having revenues.amount < sum(part.amount - discount)
      or (revenues.is_automatic and revenues.amount <> coalesce(sum(part.amount - discount), 0))`),
    'the accounts of checks hold those that are not collected': none(sql`
    select from (select) books where ${automaticBalance('checksIn')} <> ${uncollected('revenues')}
      or -${automaticBalance('checksOut')} <> ${uncollected('expenses')}`),
    'only completed installments have a journal': none(sql`
    select id from journals where source_type = ${modelClass.scheduledPayment}
      and source_id not in (select id from scheduled_payments where status = 'completed')`),
    'posting all money again changes nothing': repostsAlike(async context => {
      for (const flow of [incoming, outgoing])
        for (const row of await context.db.select().from(flow.table)) await postFlow(context, flow, row)
      // `union` removes duplicates, so a document with several installments is synced once.
      const documents = sql`select payable_type as type, payable_id as id from scheduled_payments
      union select payable_type, payable_id from payments where payable_id is not null`
      for (const document of await rowsOf<Reference>(context, documents)) await syncPayable(context, document)
    }),
  },
})
