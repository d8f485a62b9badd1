import { modelClass } from '@contract/models'
import { decimalsOf } from '@contract/money'
import { sql, type SQL } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { endOfDay, localTime, now } from '../../core/dates'
import { asId, asList } from '../../core/query'
import { idsOf } from '../../core/record'
import { reportScope, type ReportScope } from '../../core/report-scope'
import { accounts, journalLines } from '../books/tables'
import { baseCurrency } from '../common/exchange-rates'
import { ageSince, allPaidOutOn, debtsByAge, overdueBand, paidStatus, worthsLeft } from '../payments'
import { revenues } from '../payments/tables'
import { notesOf } from '../stock'
import { stockTransactions } from '../stock/tables'
import { invoiceKind, isPublished, orderKind, returnKind, type Kind } from './kinds'
import { purchaseInvoices as invoices, type DocumentRow } from './tables'

// What the company owes a supplier is the balance of his account, and his invoices only say since when. Goods that went
// back to him, and money that names no invoice, settle what has been due longest.

/** A document is overdue from the beginning of its due date. */
const dueAt = (context: Context, { start_date, due_days } = invoices) =>
  endOfDay(context, sql`(${localTime(context, start_date)}::date + ${due_days} - 1)`)

const isOfSupplier = sql`${accounts.targetable_type} = ${modelClass.supplier}`

const balances = (lines: SQL) => sql`(
  select min(account_id) as account_id, targetable_id as supplier_id, sum(currency_credit - currency_debit) as balance
  from ${journalLines} join ${accounts} on ${accounts.id} = account_id and ${isOfSupplier} where ${lines} group by 2)`

interface Narrowing {
  /** Which suppliers, by `supplier_id`. */
  suppliers?: SQL
  /** Of one branch only. */
  branch?: ReportScope['branch']
}

/**
 * Invoices that their own payments leave `unpaid`, and how much of that is `covered` by what else is on the supplier's
 * account. In the company's currency the two are `open` and `settled`; of the latter, `returned` came from goods that went
 * back, and the rest from money. Foreign money first settles its own currency, which leaves what is `asked`.
 */
export const openInvoices = async (context: Context, { suppliers, branch = () => sql`true` }: Narrowing = {}) => {
  const base = await baseCurrency(context)
  // The payments of a few suppliers are looked up, rather than adding up all.
  const payments = suppliers
    ? sql`lateral (select ${invoiceKind.paid} as paid) own on true`
    : sql`${allPaidOutOn(invoiceKind.type)} own on payable_id = ${invoices.id}`
  const ofAccounts = sql`targetable_id in (select supplier_id from open) and ${branch(journalLines.branch_id)}`
  const worths = worthsLeft({
    side: 'credit',
    type: invoiceKind.type,
    base,
    open: sql`
      select stated.id, 0 as part, ${accounts.id} as account_id, stated.currency, due_at as since, unpaid as open, open as owed
      from stated join ${accounts} on ${isOfSupplier} and targetable_id = supplier_id
      where ${base} <> any(array[stated.currency, ${accounts.currency}])`,
    lines: branch(journalLines.branch_id),
  })
  return sql`(
    with stated as materialized (
      select ${invoices.id}, supplier_id, ${invoices.currency}, ${dueAt(context)} as due_at, total - coalesce(paid, 0) as unpaid,
        currency_total - round(coalesce(paid, 0) * currency_rate, ${decimalsOf(base)}::int) as open
      from ${invoices} left join ${payments}
      where ${isPublished(invoiceKind)} and total > coalesce(paid, 0) and ${suppliers ?? sql`true`} and ${branch(invoices.branch_id)}
    ), open as materialized (
      select id, supplier_id, due_at, unpaid, coalesce(settled + owed, open) as open, coalesce(owed, open) as asked,
        coalesce(settled / nullif(open, 0), 0) as part_settled
      from stated left join ${worths} worths using (id)
    )
    select id, supplier_id, due_at, unpaid, open, asked, settled, greatest(0, least(settled, returned - earlier)) as returned,
      case when settled = open then unpaid else unpaid * (1 - (1 - part_settled) * (open - settled) / asked) end as covered
    from (
      select *, open - asked + greatest(0, least(asked, documented - balance - asked_earlier)) as settled
      from (
        select open.*, coalesce(balance, 0) as balance, coalesce(returned, 0) as returned,
          sum(asked) over (partition by supplier_id) as documented,
          sum(asked) over (partition by supplier_id order by due_at, id) - asked as asked_earlier,
          sum(open) over (partition by supplier_id order by due_at, id) - open as earlier
        from open left join ${balances(ofAccounts)} balances using (supplier_id) left join (
          select supplier_id, sum(currency_total) as returned from ${returnKind.table}
          where ${isPublished(returnKind)} and ${branch(returnKind.table.branch_id)} group by 1
        ) returns using (supplier_id)
      ) open
    ) open)`
}

/**
 * Rows of `id`, `unpaid` and `covered`, in the document's currency. Invoices that are paid or not published have none.
 * Orders are paid through the invoices for their receiving notes.
 */
const openOf = async (context: Context, { type, table, paid }: Kind, suppliers?: SQL) => {
  if (type === invoiceKind.type) return openInvoices(context, { suppliers })
  const unpaid = sql`select ${table.id}, ${table.total} - ${paid} as unpaid`
  if (type !== orderKind.type) return sql`(${unpaid}, 0 as covered from ${table})`
  return sql`(
    ${unpaid}, coalesce(billed.covered, 0) as covered
    from ${table} left join (
      select notes.id, sum(covered) as covered
      from ${await openInvoices(context, { suppliers })} open join ${invoices} on pms_invoices.id = open.id
        join (select ${stockTransactions.id} as note, ${table.id}, ${table.currency} from ${stockTransactions}
          join ${table} on ${notesOf({ type, id: table.id })}) notes on note = reference_id and notes.currency = pms_invoices.currency
      group by 1
    ) billed on billed.id = ${table.id})`
}

/** What a supplier's account settles of his documents beside their own payments. */
export const coveredAmounts = async (context: Context, kind: Kind, rows: Pick<DocumentRow, 'id' | 'supplier_id'>[]) => {
  if (!rows.length) return []
  const suppliers = among(
    sql`supplier_id`,
    rows.map(({ supplier_id }) => supplier_id),
  )
  const found = await reportScope(context, []).keyed(
    sql<{ id: number; covered: number }>`select id, covered from ${await openOf(context, kind, suppliers)} open
      where covered > 0 and ${among(sql`id`, idsOf(rows))}`,
    'id',
  )
  return rows.map(({ id }) => found[id]?.covered ?? 0)
}

/** A condition for lists. */
const whichAre = async (context: Context, kind: Kind, where: (due: SQL) => SQL) => {
  const { table } = kind
  const due = sql`coalesce(unpaid - covered, case when ${isPublished(kind)} then 0 else ${table.total} end)`
  return sql`${table.id} in (
    select ${table.id} from ${table} left join ${await openOf(context, kind)} open on open.id = ${table.id} where ${where(due)})`
}

export const ofPaidStatus = (kind: Kind) => async (status: unknown, context: Context) =>
  asList(status).length
    ? whichAre(
        context,
        kind,
        due => sql`${paidStatus(due, sql`${kind.table.total} - ${due}`, 'partly_paid')} in ${asList(status)}`,
      )
    : undefined

/** Lists and the report agree on the days for which a document has been overdue: 30, 45, 60, 90 or 120. */
export const ofDebtAge = (kind: Kind) => async (days: unknown, context: Context) => {
  const dueSince = dueAt(context, kind.table as typeof invoices)
  return days
    ? whichAre(
        context,
        kind,
        due => sql`${isPublished(kind)} and ${due} > 0 and ${overdueBand(dueSince, now(context))} = ${asId(days) ?? 0}`,
      )
    : undefined
}

/** What is owed to suppliers, by age: rows of `party`, `age` and `amount`. */
export const owedToSuppliers = async (scope: ReportScope) => {
  const { context, branch } = scope
  const documented = sql`(select supplier_id, sum(asked) as documented from documents group by 1) documented`
  const given = sql`(
    select targetable_id as supplier_id, sum(amount * ${revenues.currency_rate}) as given
    from ${revenues} join ${accounts} on ${accounts.id} = ga_account_id and ${isOfSupplier}
    where canceled_at is null and ${branch(revenues.branch_id)} group by 1) given`
  return debtsByAge(scope, {
    base: await baseCurrency(context),
    side: 'credit',
    booked: [invoiceKind.type],
    handsBack: modelClass.gfRevenue,
    named: sql`documents as materialized ${await openInvoices(context, { branch })}`,
    accounts: sql`
      select supplier_id as party, account_id, balance, coalesce(given, 0) as given, greatest(0, balance - coalesce(documented, 0)) as unexplained
      from ${balances(branch(journalLines.branch_id))} balances left join ${documented} using (supplier_id) left join ${given} using (supplier_id)
      where balance <> 0`,
    open: sql`select supplier_id as party, ${ageSince(context, sql`due_at`)} as age, asked as amount from documents`,
  })
}

/** For each invoice that leaves something to pay, its supplier and the days for which it has been due. */
export const dueInvoices = async ({ context, branch }: ReportScope) => sql`(
  select supplier_id, ${ageSince(context, sql`due_at`)} as age
  from ${await openInvoices(context, { branch })} open where open > settled)`
