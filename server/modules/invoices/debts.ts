import { modelClass } from '@contract/models'
import { getTableColumns, sql, type SQL } from 'drizzle-orm'
import { alias } from 'drizzle-orm/pg-core'
import type { ReportScope } from '../../core/report-scope'
import { sumsByAccount } from '../books'
import { accounts, journalLines } from '../books/tables'
import { baseCurrency } from '../common/exchange-rates'
import { ofCustomer, ofTags } from '../customers'
import { customers } from '../customers/tables'
import { ageOfInstallment, ageSince, debtsByAge, debtsInAll, worthsLeft, type Debts } from '../payments'
import { expenses, scheduledPayments as parts } from '../payments/tables'
import type { FactOptions } from '../sales'
import { customerNames, invoiced, left, only, surroundings } from './facts'
import { refunds } from './refunds'
import { dueAt, inBase, isReturned, isSale } from './sums'
import { invoices } from './tables'

// What customers owe today, in all and by age.
//
// All sales without a customer count as one debtor: the account of walk-in customers. His id is 0 in these queries. Who may
// not see an account, because another member looks after the customer, still sees what his own documents leave open.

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

/** What documents leave open: the moments since which it is due, its age, and its amount in their own and the company's currency. */
const partsOf = ({ context, company }: ReportScope, documents: SQL) => {
  const asked = sql`greatest(0, least(amount, open - earlier))`
  return sql`(
    -- Installments. If returns leave less to pay, the oldest are the ones still owed.
    select id, part, party, currency, pay_at as since, ${ageOfInstallment(context, sql`pay_at`)} as age, ${asked} as open, ${asked} * owed / open as owed
    from ${documents} documents join (
      select id as part, invoice_id, pay_at, amount, sum(amount) over (partition by invoice_id order by pay_at, id) - amount as earlier
      from ${parts} where ${company(parts)} and invoice_id is not null and status = 'pending'
    ) plan on invoice_id = documents.id where open > 0
    -- What no installment asks for is due on the document's own day.
    union all
    select id, 0, party, currency, due_at, ${ageSince(context, sql`due_at`)}, open - planned, (open - planned) * owed / open
    from ${documents} documents where open > planned)`
}

/** The accounts of customers, with what their invoices and returns leave open. */
const debts = async (scope: ReportScope): Promise<Debts> => {
  const { context } = scope
  const base = await baseCurrency(context)
  const isAbroad = sql`(currency <> ${base} or party in (
    select targetable_id from ${accounts} where targetable_type = ${modelClass.customer} and currency <> ${base}))`
  const worths = worthsLeft({
    side: 'debit',
    type: modelClass.invoice,
    base,
    open: sql`select parts.*, account_id from ${partsOf(scope, sql`(select * from stated where ${isAbroad})`)} parts join balances using (party)`,
    lines: scope.branch(journalLines.branch_id),
  })
  // What comes back in another branch is credit there.
  const sale = alias(invoices, 'sale')
  const isOfSale = sql`exists (select from ${invoices} sale where ${sale.id} = ${invoices.reference_id} and ${scope.branch(sale.branch_id)})`
  const open = sql`(case when ${isSale} then ${left} else -${invoices.currency_total} end)`
  return {
    base,
    side: 'debit',
    booked: [modelClass.invoice],
    handsBack: modelClass.gfExpense,
    named: sql`balances as materialized ${balances(scope)}, stated as materialized (
    select ${invoices.id}, coalesce(${invoices.customer_id}, 0) as party, ${invoices.currency}, ${dueAt(context)} as due_at,
      coalesce(planned, 0) as planned, ${open} as open, ${inBase(open)} as owed
    from ${invoices} ${surroundings(scope, scope.branch(invoices.branch_id))}
    where ${scope.company(invoices)} and ${scope.branch(invoices.branch_id)} and ${open} <> 0
      and (${isSale} or (${isReturned} and not ${isOfSale}))
      and (${scope.member(invoices.member_id)} or coalesce(${invoices.customer_id}, 0) in (select party from balances))
  ), abroad as materialized ${worths}, documents as materialized (
    select stated.id, party, currency, due_at, planned, open, coalesce(own.owed, stated.owed) as owed
    from stated left join (select id, sum(owed) as owed from abroad group by 1) own using (id)
  )`,
    accounts: sql`
    select party, account_id, coalesce(balance, documented) as balance, coalesce(given, 0) as given,
      greatest(0, balance - coalesce(documented, 0) - least(coalesce(credit, 0), coalesce(given, 0))) as unexplained
    from balances full join (
      select party, sum(owed) as documented, -sum(least(0, owed)) as credit from documents group by 1
    ) own using (party) left join (
      select party, sum(worth) as given from ${refunds(scope.branch(expenses.branch_id))} refunds group by 1
    ) refunds using (party)
    where coalesce(balance, documented) <> 0`,
    open: sql`select party, age, coalesce(abroad.owed, parts.owed) as amount from ${partsOf(scope, sql`documents`)} parts left join abroad using (id, part)`,
  }
}

export const agedDebts = async (scope: ReportScope) => debtsByAge(scope, await debts(scope))
export const owedInAll = async (scope: ReportScope) => debtsInAll(scope, await debts(scope))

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
