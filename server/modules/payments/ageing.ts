import { decimalsOf } from '@contract/money'
import { modelClass } from '@contract/models'
import { sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { endOfDay, localTime, now } from '../../core/dates'
import type { ReportScope } from '../../core/report-scope'
import { isDifference } from '../books'
import { journalLines, journals } from '../books/tables'
import { isPast, overdueBand } from './payables'
import { scheduledPayments as parts } from './tables'

// What a customer owes, or a supplier is owed, is the balance of his account. The documents only say since when. Money
// that names no document settles the oldest debts.

/** Accounts of one kind, in the company's currency. Each belongs to a `party`. */
export interface Debts {
  /** Named queries that the other two read. */
  named: SQL
  /**
   * Rows of `party`, `account_id` and `balance`, which is above zero if something is owed; how much of that no document
   * explains (`unexplained`), and how much money was handed back (`given`).
   */
  accounts: SQL
  /** Rows of `party`, `age` and `amount`: what the documents leave open. */
  open: SQL
  /** The company's currency. */
  base: string
  /** The side on which these accounts grow. */
  side: 'debit' | 'credit'
  /** The records that book these documents. */
  booked: string[]
  /** The records that hand money back. */
  handsBack: string
}

/** For how many days something has been due; 0 if it is not due yet. */
export const ageSince = (context: Context, since: SQLWrapper) => sql`coalesce(${overdueBand(since, now(context))}, 0)`

/** The same for an installment. */
export const ageOfInstallment = (context: Context, payAt: SQLWrapper) =>
  sql`(case when ${isPast(payAt, context)} then ${ageSince(context, payAt)} else 0 end)`

/**
 * What was booked on an account beside these documents, and is not paid yet. The documents of other apps are known by
 * their journals, and can have installments; what none asks for is due on the line's own day. Exchange differences only
 * correct what earlier lines are worth.
 */
const charges = (scope: ReportScope, { side, booked, handsBack }: Debts, account: SQL) => {
  const { payable_type, payable_id, status, pay_at, amount, currency_rate } = parts
  const ofSource = sql`${parts} where ${payable_type} = source_type and ${payable_id} = source_id`
  const charged = journalLines[`currency_${side}`]
  return sql`(
    select coalesce(source_type = ${handsBack}, false) as is_handed_back, ${journalLines.date}, plan.*
    from ${journalLines} join ${journals} on ${journals.id} = journal_id
        and coalesce(source_type, '') not in ${[...booked, modelClass.scheduledPayment]} and not ${isDifference},
      lateral (
        select ${pay_at}, ${amount} * ${currency_rate} as asked from ${ofSource} and ${status} = 'pending'
        union all select null, greatest(0, ${charged} - coalesce(sum(${amount} * ${currency_rate}), 0)) from ${ofSource}
      ) plan
    where ${journalLines.account_id} = ${account} and ${charged} > 0 and ${scope.branch(journalLines.branch_id)} offset 0)`
}

/** The last group holds everything that is older than the others. */
const oldest = sql.raw('120')

/** A query begins with this to get `parties`, and `claims`: what was documented or booked, by age. */
const withClaims = (scope: ReportScope, debts: Debts) => {
  const { context } = scope
  const dayEnds = endOfDay(context, sql`${localTime(context, sql`date`)}::date`)
  const recent = sql`${new Date(now(context).getTime() - 92 * 86_400_000).toISOString()}::timestamptz`
  return sql`
  with ${debts.named}, parties as materialized (
    -- Who gets back what he had paid owes what he owed before. Only money beyond that is a debt since its own day.
    select party, account_id, balance, unexplained - lent as unexplained, lent
    from (${debts.accounts}) accounts, lateral (
      select case when least(unexplained, given) > 0 then greatest(0, unexplained - (
        select coalesce(sum(asked), 0) from ${charges(scope, debts, sql`accounts.account_id`)} charges where not is_handed_back)) else 0 end as lent
    ) beyond
  ), claims as (
    select party, age, sum(documented) as documented, sum(charged) as charged, sum(handed_back) as handed_back
    from (
      select party, age, amount as documented, 0 as charged, 0 as handed_back from (${debts.open}) open
      union all
      select party, case when pay_at is null then ${ageSince(context, dayEnds)} else ${ageOfInstallment(context, sql`pay_at`)} end, 0,
        case when is_handed_back then 0 else asked end, case when is_handed_back then asked else 0 end
      from parties, lateral ${charges(scope, debts, sql`parties.account_id`)} charges
      where unexplained + lent > 0 and coalesce(pay_at, date) > ${recent}
      union all select party, ${oldest}, 0, 0, 0 from parties
    ) claims group by 1, 2
  )`
}

/** What of a balance is older than these claims. What no document explains, such as an opening balance, ages from its own day. */
const olderThan = ({ base }: Debts, sumOf: (column: SQL) => SQL) => {
  const [documented, charged, handedBack] = ['documented', 'charged', 'handed_back'].map(name => sumOf(sql.raw(name)))
  const older = sql`balance - ${documented} - least(unexplained, ${charged}) - least(lent, ${handedBack})`
  return sql`greatest(0, round((${older})::numeric, ${sql.raw(String(decimalsOf(base)))}))`
}

/**
 * What is owed, by the days for which it has been due: rows of `party`, `age` (0 if it is not due yet) and `amount`.
 * Credit has an amount below zero and no age. Money that was handed back makes nobody's debt younger.
 */
export const debtsByAge = (scope: ReportScope, debts: Debts) => sql`(
  ${withClaims(scope, debts)}
  select party, age, coalesce(lag(older) over (partition by party order by age), balance) - older as amount
  from (
    select party, age, balance, case when age = ${oldest} then 0 else ${olderThan(debts, column => sql`sum(${column}) over upto`)} end as older
    from claims join parties using (party)
    where balance > 0 window upto as (partition by party order by age)
  ) sums
  union all select party, null, balance from parties where balance < 0)`

/** What all parties together owe and have as credit, and what of it is overdue. */
export const debtsInAll = (scope: ReportScope, debts: Debts) =>
  scope.row(sql<Record<'due' | 'credit' | 'overdue', number>>`
    ${withClaims(scope, debts)}
    select coalesce(sum(balance) filter (where balance > 0), 0) as due, coalesce(-sum(balance) filter (where balance < 0), 0) as credit,
      coalesce(sum(${olderThan(debts, column => sql`coalesce(${column}, 0)`)}) filter (where balance > 0), 0) as overdue
    from parties left join claims on claims.party = parties.party and age = 0`)
