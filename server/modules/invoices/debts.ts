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

/**
 * What was debited on an account beside invoices, and is not paid yet. The documents of other apps are known by their
 * journals, and can have installments; what none asks for is due on the line's own day.
 */
const charges = (scope: ReportScope, account: SQL) => {
  const { payable_type, payable_id, status, pay_at, amount, currency_rate } = parts
  const ofSource = sql`${parts} where ${payable_type} = source_type and ${payable_id} = source_id`
  return sql`(
    select coalesce(source_type = ${modelClass.gfExpense}, false) as is_handed_out, ${journalLines.date}, plan.*
    from ${journalLines} join ${journals} on ${journals.id} = journal_id
        and coalesce(source_type, '') not in (${modelClass.invoice}, ${modelClass.scheduledPayment}),
      lateral (
        select ${pay_at}, ${amount} * ${currency_rate} as asked from ${ofSource} and ${status} = 'pending'
        union all select null, greatest(0, currency_debit - coalesce(sum(${amount} * ${currency_rate}), 0)) from ${ofSource}
      ) plan
    where ${journalLines.account_id} = ${account} and currency_debit > 0 and ${scope.branch(journalLines.branch_id)} offset 0)`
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
  const lineEnds = endOfDay(context, sql`${localTime(context, sql`date`)}::date`)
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
  ), explained as (
    select party, account_id, coalesce(balance, documented) as balance, coalesce(given, 0) as given,
      greatest(0, balance - coalesce(documented, 0) - least(coalesce(credit, 0), coalesce(given, 0))) as unexplained
    from balances full join (
      select party, sum(owed) as documented, -sum(least(0, owed)) as credit from documents group by 1
    ) own using (party) left join (
      select party, sum(worth) as given from ${refunds(scope.branch(expenses.branch_id))} refunds group by 1
    ) refunds using (party)
    where coalesce(balance, documented) <> 0
  ), parties as materialized (
    -- Who gets back what he had paid owes what he owed before. Only money beyond that is a debt since its own day.
    select party, account_id, balance, unexplained - lent as unexplained, lent
    from explained, lateral (
      select case when least(unexplained, given) > 0 then greatest(0, unexplained - (
        select coalesce(sum(asked), 0) from ${charges(scope, sql`explained.account_id`)} charges where not is_handed_out)) else 0 end as lent
    ) beyond
  ), claims as (
    -- The installments of invoices. If returns leave less to pay, the oldest are the ones still owed.
    select party, ${ageOfPart} as age, greatest(0, least(amount, open - earlier)) * owed / open as documented, 0 as charged, 0 as handed_out
    from documents join (
      select invoice_id, pay_at, amount, sum(amount) over (partition by invoice_id order by pay_at, id) - amount as earlier
      from ${parts} where ${scope.company(parts)} and invoice_id is not null and status = 'pending'
    ) plan on invoice_id = documents.id where open > 0
    -- What no installment asks for is due on the document's own day.
    union all
    select party, ${ageSince(sql`due_at`)}, (open - planned) * owed / open, 0, 0
    from documents where open > planned
    -- Everything else on the account.
    union all
    select party, case when pay_at is null then ${ageSince(lineEnds)} else ${ageOfPart} end, 0,
      case when is_handed_out then 0 else asked end, case when is_handed_out then asked else 0 end
    from parties, lateral ${charges(scope, sql`parties.account_id`)} charges
    where unexplained + lent > 0 and coalesce(pay_at, date) > ${recent}
    union all select party, ${oldest}, 0, 0, 0 from parties
  )`
}

/**
 * What of a balance is older than these claims. Money that names no document settles the oldest debts. What no document
 * explains, such as an opening balance, ages from its own day.
 */
const olderThan = (sumOf: (column: SQL) => SQL) => {
  const [documented, charged, handedOut] = ['documented', 'charged', 'handed_out'].map(name => sumOf(sql.raw(name)))
  const older = sql`balance - ${documented} - least(unexplained, ${charged}) - least(lent, ${handedOut})`
  return sql`(case when ${older} < 0.005 then 0 else ${older} end)`
}

/** The claims of each party, by the days for which they have been due. */
const claimsByAge = sql`(
  select party, age, sum(documented) as documented, sum(charged) as charged, sum(handed_out) as handed_out
  from claims group by 1, 2)`

/**
 * What customers owe, by the days for which it has been due: rows of `party`, `age` (0 if it is not due yet) and `amount`.
 * Credit has an amount below zero and no age. Money that was given back for returned goods makes nobody's debt younger.
 */
export const agedDebts = (scope: ReportScope) => sql`(
  ${withClaims(scope)}
  select party, age, coalesce(lag(older) over (partition by party order by age), balance) - older as amount
  from (
    select party, age, balance, case when age = ${oldest} then 0 else ${olderThan(column => sql`sum(${column}) over upto`)} end as older
    from ${claimsByAge} claims join parties using (party)
    where balance > 0 window upto as (partition by party order by age)
  ) sums
  union all select party, null, balance from parties where balance < 0)`

/** What all customers together owe and have as credit, and what of it is overdue. */
export const owedInAll = (scope: ReportScope) =>
  scope.row(sql<Record<'due' | 'credit' | 'overdue', number>>`
    ${withClaims(scope)}
    select coalesce(sum(balance) filter (where balance > 0), 0) as due, coalesce(-sum(balance) filter (where balance < 0), 0) as credit,
      coalesce(sum(${olderThan(column => sql`coalesce(${column}, 0)`)}) filter (where balance > 0), 0) as overdue
    from parties left join ${claimsByAge} undue on undue.party = parties.party and age = 0`)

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
