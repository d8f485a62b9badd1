/*
 * Searches a company's books for contradictions and sums up its accounts, so that tests can
 * compare them with reports. While the module loads, the rules of the proofs join the one written
 * here, whose query is itself built from their `owed` queries. Each rule returns what breaks it,
 * so an empty list means that it holds.
 */
import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { expect } from 'vitest'
import { asOwner } from '../core/callers'
import type { Context } from '../core/context'
import { freeMoney, none, rowsOf, type Invariant } from './proof'
import { proofs } from './proofs'

export { rowsOf }

type Company = Pick<Context, 'database' | 'tenant'>

/**
 * A plain `union` would merge two documents with the same customer, currency and amount, and count
 * only one.
 */
const owed = sql.join(
  proofs.flatMap(proof =>
    proof.owed ? [sql`select customer_id, currency, amount from (${proof.owed}) documents`] : [],
  ),
  sql` union all `,
)

/**
 * The parts must cancel out: 100 debited to the customer's account counts as -100, and the
 * document that he owes as +100. Customers without a row in `owed` are skipped.
 */
const invariants: Record<string, Invariant> = {
  'the account of a customer is, in each currency, what he owes': none(sql`
    with parties as (
      select id as account, targetable_id as customer from accounts where targetable_type = ${modelClass.customer}
    ), owed as (${owed}), parts (customer, currency, amount) as (
      select customer, line.currency_code, credit - debit from journal_lines line join parties on account = account_id
      join journals on journals.id = journal_id where kind <> 'opening_balance' and not on_account
      union all select customer_id, currency, amount from owed
      union all select customer, currency,
        (select coalesce(sum(amount - discount), 0) from scheduled_payments where revenue_id = revenues.id) - amount
      from revenues join parties on account = ga_account_id
      where canceled_at is null and (${modelClass.gfRevenue}, revenues.id) not in ${freeMoney}
      union all select customer, currency, amount from expenses join parties on account = ga_account_id
      where canceled_at is null and (${modelClass.gfExpense}, expenses.id) not in ${freeMoney}
    )
    select customer, currency, sum(amount) from parts where customer in (select customer_id from owed)
    group by 1, 2 having sum(amount) <> 0`),
}
// A repeated name would silently replace the earlier rule, so names must differ across all proofs.
for (const proof of proofs) Object.assign(invariants, proof.invariants)

/** Checks everything that the apps' `proof.ts` files say must hold. */
export const expectSoundBooks = (company: Company) =>
  asOwner(company, async context => {
    // The first broken rule ends the loop, and the failure shows its name and rows.
    for (const [name, broken] of Object.entries(invariants)) expect(await broken(context), name).toEqual([])
  })

/** All balances other than zero, with debit above zero. Standard accounts have their role as name. */
export const trialBalance = (company: Company) =>
  asOwner(company, async context => {
    // Accounts that share a role or an English name are added into one balance.
    const rows = await rowsOf<{ account: string; balance: number }>(
      context,
      sql`select coalesce(role, name->>'en') as account, sum(currency_debit - currency_credit) as balance
        from journal_lines join accounts on accounts.id = account_id
        group by 1 having sum(currency_debit - currency_credit) <> 0`,
    )
    // A settled account has no key here, so readers must take a missing one as zero.
    return Object.fromEntries(rows.map(({ account, balance }) => [account, balance]))
  })
