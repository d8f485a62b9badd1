import { modelClass } from '@contract/models'
import { getTableColumns, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import { endOfDay, localTime, now } from '../../core/dates'
import type { ReportScope } from '../../core/report-scope'
import { sumsByAccount } from '../books'
import { accounts, journalLines, journals } from '../books/tables'
import { ofCustomer, ofTags } from '../customers'
import { customers } from '../customers/tables'
import { isPast, overdueBand } from '../payments'
import { expenses, scheduledPayments as parts } from '../payments/tables'
import type { FactOptions } from '../sales'
import { customerNames, invoiced, left, only, surroundings } from './facts'
import { refunds } from './refunds'
import { dueAt, inBase, isReturned, isSale } from './sums'
import { invoices } from './tables'

// What a customer owes is the balance of his account. The documents only say since when. All sales without a customer
// count as one debtor: the account of walk-in customers. His id is 0 in these queries. Who may not see an account, because
// another member looks after the customer, still sees what his own documents leave open.

/** As of today, in the company's currency. An account counts for the member who looks after its customer. */
const balances = (scope: ReportScope) => {
  const lines = sql`(
    select line.*, coalesce(targetable_id, 0) as party
    from ${journalLines} line join ${accounts} on ${accounts.id} = account_id and (targetable_type = ${modelClass.customer} or role = 'walkIn')
      left join ${customers} on ${customers.id} = targetable_id
    where ${scope.member(customers.member_id)} and ${scope.filtered(customers)} and ${ofTags(scope, { customer_id: customers.id })}
      and ${ofCustomer(scope, { ...getTableColumns(customers), company_name: undefined })}
      and ${scope.containing([customers.company_name], ...customerNames)}) journal_lines`
  const sums = sql`min(party) as party, sum(currency_debit - currency_credit) as balance`
  return sumsByAccount(sums, scope.branch(journalLines.branch_id), lines)
}

/** The last group holds everything that is older than the others. */
const oldest = sql.raw('120')

/**
 * A query begins with this to get `parties`, which have a `balance`, and `claims`: what was documented or booked, by the
 * days for which it has been due.
 */
const withClaims = (scope: ReportScope) => {
  const { context } = scope
  const ageSince = (since: SQLWrapper) => sql`coalesce(${overdueBand(since, now(context))}, 0)`
  const ageOfPart = sql`case when ${isPast(sql`pay_at`, context)} then ${ageSince(sql`pay_at`)} else 0 end`
  const lineEnds = endOfDay(context, sql`${localTime(context, sql`line.date`)}::date`)
  const recent = sql`${new Date(now(context).getTime() - 92 * 86_400_000).toISOString()}::timestamptz`
  const open = sql`(case when ${isSale} then ${left} else -${invoices.currency_total} end)`
  return sql`
  with balances as materialized ${balances(scope)}, documents as materialized (
    select ${invoices.id}, coalesce(${invoices.customer_id}, 0) as party, ${dueAt(context)} as due_at,
      coalesce(planned, 0) as planned, ${open} as open, ${inBase(open)} as owed
    from ${invoices} ${surroundings(scope)}
    where ${scope.company(invoices)} and ${scope.branch(invoices.branch_id)} and ${open} <> 0
      and (${isSale} or (${isReturned} and ${invoices.reference_id} is null))
      and (${scope.member(invoices.member_id)} or coalesce(${invoices.customer_id}, 0) in (select party from balances))
  ), parties as materialized (
    select party, account_id, coalesce(balance, documented) as balance,
      greatest(0, balance - coalesce(documented, 0) - least(credit, coalesce(given, 0))) as unexplained
    from balances full join (
      select party, sum(owed) as documented, -sum(least(0, owed)) as credit from documents group by 1
    ) own using (party) left join (
      select party, sum(worth) as given from ${refunds(scope.branch(expenses.branch_id))} refunds group by 1
    ) refunds using (party)
    where coalesce(balance, documented) <> 0
  ), claims as (
    -- The installments of invoices. If returns leave less to pay, the oldest are the ones still owed.
    select party, ${ageOfPart} as age, greatest(0, least(amount, open - earlier)) * owed / open as documented, 0 as other
    from documents join (
      select invoice_id, pay_at, amount, sum(amount) over (partition by invoice_id order by pay_at, id) - amount as earlier
      from ${parts} where ${scope.company(parts)} and invoice_id is not null and status = 'pending'
    ) plan on invoice_id = documents.id where open > 0
    -- Invoices without installments, and what these leave open.
    union all
    select party, case when planned > 0 then 0 else ${ageSince(sql`due_at`)} end, (open - planned) * owed / open, 0
    from documents where open > planned
    -- Everything else that was debited. The documents of other apps are known by their journals, and can have installments.
    union all
    select party, case when pay_at is null then ${ageSince(lineEnds)} else ${ageOfPart} end, 0,
      coalesce(amount * line.currency_rate, currency_debit - (
        select coalesce(sum(paid.amount * paid.currency_rate), 0) from ${parts} paid
        where paid.payable_type = source_type and paid.payable_id = source_id and paid.status = 'completed'))
    from parties, lateral (
      select source_type, source_id, line.date, currency_debit, part.*
      from ${journalLines} line join ${journals} on ${journals.id} = journal_id and coalesce(source_type, '') not in (${modelClass.invoice}, ${modelClass.scheduledPayment})
        left join (select payable_type, payable_id, pay_at, amount, currency_rate from ${parts} where status = 'pending') part
          on payable_type = source_type and payable_id = source_id
      where line.account_id = parties.account_id and currency_debit > 0 offset 0
    ) line
    where unexplained > 0 and coalesce(pay_at, line.date) > ${recent}
    union all select party, ${oldest}, 0, 0 from parties
  )`
}

/**
 * What of a balance is older than these claims. Money that names no document settles the oldest debts. What no document
 * explains, such as an opening balance, ages from its own day.
 */
const olderThan = (documented: SQL, other: SQL) => {
  const older = sql`balance - ${documented} - least(unexplained, ${other})`
  return sql`(case when ${older} < 0.005 then 0 else ${older} end)`
}

/**
 * What customers owe, by the days for which it has been due: rows of `party`, `age` (0 if it is not due yet) and `amount`.
 * Credit has an amount below zero and no age. Money that was given back for returned goods makes nobody's debt younger.
 */
export const agedDebts = (scope: ReportScope) => sql`(
  ${withClaims(scope)}
  select party, age, coalesce(lag(older) over (partition by party order by age), balance) - older as amount
  from (
    select party, age, balance, case when age = ${oldest} then 0 else ${olderThan(sql`sum(documented) over upto`, sql`sum(other) over upto`)} end as older
    from (select party, age, sum(documented) as documented, sum(other) as other from claims group by 1, 2) claims
      join parties using (party)
    where balance > 0 window upto as (partition by party order by age)
  ) sums
  union all select party, null, balance from parties where balance < 0)`

/** What all customers together owe and have as credit, and what of it is overdue. */
export const owedInAll = (scope: ReportScope) =>
  scope.row(sql<Record<'due' | 'credit' | 'overdue', number>>`
    ${withClaims(scope)}
    select coalesce(sum(balance) filter (where balance > 0), 0) as due, coalesce(-sum(balance) filter (where balance < 0), 0) as credit,
      coalesce(sum(${olderThan(sql`coalesce(documented, 0)`, sql`coalesce(other, 0)`)}) filter (where balance > 0), 0) as overdue
    from parties left join (
      select party, sum(documented) as documented, sum(other) as other from claims where age = 0 group by 1
    ) undue using (party)`)

/**
 * What each customer has bought, returned and paid in the period, and what he owes or has as credit today. `others` is
 * everything else on his account, such as opening balances, advances, and money that he got back.
 */
export const debtors = (scope: ReportScope, options: FactOptions = {}) => {
  const sold = invoiced(scope, options)
  return sql`(
    select nullif(party, 0) as customer_id, sales, returns, paid, balance - (sales - returns - paid) as others,
      balance, greatest(0, balance) as due, greatest(0, -balance) as credit
    from (
      select party, coalesce(sales, 0) as sales, coalesce(returns, 0) as returns, coalesce(paid, 0) as paid,
        coalesce(balance, sales - returns - paid) as balance
      from ${balances(scope)} balances full join (
        select coalesce(${sold.customer_id}, 0) as party, sum(${sold.sales}) as sales, sum(${sold.returns}) as returns,
          sum(${only(sold.is_sale, sold.paid)}) as paid
        from ${sold} group by 1
      ) sold using (party)
    ) moved where sales <> 0 or returns <> 0 or balance <> 0)`
}
