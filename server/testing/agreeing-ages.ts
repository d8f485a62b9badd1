import { modelClass } from '@contract/models'
import { exactSum, sumOf } from '@contract/values'
import { sql } from 'drizzle-orm'
import { expect } from 'vitest'
import { asOwner } from '../core/callers'
import { accounts, journalLines } from '../modules/books/tables'
import { baseCurrency } from '../modules/common/exchange-rates'
import type { Caller } from './company'
import { rowsOf } from './proof'

const day = 86_400_000
/** The columns of an ageing report: debts of up to so many days, the last with everything older. */
const bands = [30, 45, 60, 90, 120]

/** An amount that documents, installments or entries ask for, and the moment since which it is due. */
interface Claim {
  since: number
  amount: number
}

/** That of a document, with what it asks for in its own currency, and how much that counts on its account. */
interface Documented extends Claim {
  id: number
  currency: string
  open: number
  counted: number
}

/** What an account has left of one currency, and its worth in the company's. */
interface Held {
  type: string
  id: number
  /** The account's own currency, if it is a foreign one. All its lines then count in it. */
  own: string | null
  currency: string
  is_base: boolean
  amount: number
  /** The same in the account's own currency. */
  counted: number
  worth: number
}

interface Aged {
  due_days_group: number
  total_amount: number
}

/** Documents are due when their day has ended. */
const endOf = (date: string, days = 0) => Math.floor(Date.parse(date) / day + 1 + days) * day

const isOver = (date: string) => endOf(date) < Date.now()

const bandOf = ({ since }: Claim) => {
  const age = Math.floor((Date.now() - since) / day)
  return since >= Date.now() ? 0 : (bands.find(band => age <= band) ?? 120)
}

/** What is asked for by installments, the oldest first, and what they leave of the open amount since its own day. */
const claimsOf = (open: number, since: number, installments: any[] = []): Claim[] => {
  let rest = open
  const pending = installments
    .filter(({ status }) => status === 'pending')
    .map(({ pay_at, amount }) => ({ since: isOver(pay_at) ? Date.parse(pay_at) : endOf(pay_at), amount }))
    .toSorted((one, other) => one.since - other.since)
  return [...pending, { since, amount: Infinity }].map(claim => {
    const asked = Math.min(rest, claim.amount)
    rest -= asked
    return { since: claim.since, amount: asked }
  })
}

/**
 * Money that names no document settles the oldest ones in its currency, and what is left of it those in others. What the
 * documents then still ask for is worth what is left on the account.
 */
const settledOf = (claims: Documented[], held: Held[]) => {
  const followed = held.filter(({ own, is_base }) => own || !is_base)
  const settled: Claim[] = claims.filter(({ currency }) => !followed.some(money => money.currency === currency))
  // Without a currency of his own, each of them stands for itself.
  for (const together of followed.some(({ own }) => own) ? [followed] : followed.map(money => [money])) {
    const keep = (all: Documented[], amount: number, sizeOf: (claim: Documented) => number) => {
      let left = amount
      const kept = all
        .toSorted((a, b) => b.since - a.since || b.id - a.id)
        .map(claim => {
          const part = sizeOf(claim) && Math.max(0, Math.min(1, left / sizeOf(claim)))
          left -= part * sizeOf(claim)
          return { ...claim, amount: claim.amount * part, open: claim.open * part, counted: claim.counted * part }
        })
      return { kept, left }
    }
    const [documents, beside]: [Documented[], number[]] = [[], []]
    for (const { currency, amount, counted } of together) {
      const { kept, left } = keep(
        claims.filter(claim => claim.currency === currency),
        amount,
        ({ open }) => open,
      )
      documents.push(...kept)
      beside.push(amount > 0 ? (counted * left) / amount : counted)
    }
    const { kept } = keep(documents, sumOf(documents, 'counted') + exactSum(beside), ({ counted }) => counted)
    const [stated, worth] = [sumOf(kept, 'amount'), Math.max(0, sumOf(together, 'worth'))]
    for (const claim of kept) settled.push({ ...claim, amount: stated && (claim.amount * worth) / stated })
  }
  return settled
}

/**
 * Checks that ageing hides no debt, and that none is older or younger than what asks for it: all debts of some age
 * together are no more than was claimed so long ago, and no less than later claims leave of the balance. Money that names
 * no document settles the oldest ones, so documents alone leave no choice. Beside charges, they can be worth what they were
 * or their average.
 */
const expectAges = (who: string, held: Held[], aged: Aged[], documents: Documented[], charges: Claim[]) => {
  const owed = Math.max(0, sumOf(held, 'worth'))
  const settled = settledOf(documents, held)
  const ways = charges.length
    ? [
        [...documents, ...charges],
        [...settled, ...charges],
      ]
    : [settled]
  for (const [index, band] of bands.entries()) {
    const isOlder = (age: number) => age >= band
    const told = exactSum(aged.map(debt => isOlder(debt.due_days_group) && debt.total_amount))
    const claimed = ways.map(claims => exactSum(claims.map(claim => isOlder(bandOf(claim)) && claim.amount)))
    const least = Math.min(...ways.map((claims, way) => Math.max(0, owed - sumOf(claims, 'amount') + claimed[way])))
    const most = charges.length ? Math.min(owed, Math.max(...claimed)) : least
    const message = `Of ${owed} that ${who}, ${told} is ${index ? `older than ${bands[index - 1]} days` : 'overdue'}`
    expect(told, `${message}, but at least ${least} must be`).toBeGreaterThan(least - 0.02)
    expect(told, `${message}, but at most ${most} can be`).toBeLessThan(most + 0.02)
  }
}

/** Checks the ages of what customers owe and of what is owed to suppliers. */
export const agreeingAges = async (here: { owner: Caller } & Parameters<typeof asOwner>[0]) => {
  const { owner } = here
  const read = async (path: string) => (await owner.get(`modules/${path}?branch_id=all&per_page=500`)).body
  /** What the lines of a statement ask for beside these documents. Those of other apps can have installments, too. */
  const chargesOf = async (lines: any[], side: 'currency_debit' | 'currency_credit', documents: string) => {
    const claims: Claim[] = []
    for (const { date, journal, [side]: amount } of lines) {
      const { source_type, source_id } = journal
      if (!amount || [documents, modelClass.scheduledPayment].includes(source_type)) continue
      const plan = `payable_type=${encodeURIComponent(source_type)}&payable_id=${source_id}`
      const installments = (await owner.get(`modules/common/sales/scheduled-payments?${plan}`)).body.data ?? []
      const paid = installments.filter(({ status }: any) => status === 'completed')
      claims.push(...claimsOf(amount - sumOf<any>(paid, 'amount'), endOf(date), installments))
    }
    return claims
  }
  const ages = async (report: string): Promise<any[]> => (await read(report)).reports.data

  const base = await asOwner(here, baseCurrency)
  const money = await asOwner(here, context =>
    rowsOf<Held>(
      context,
      sql`select targetable_type as type, targetable_id as id, nullif(currency, ${base}) as own, currency_code as currency, currency_code = ${base} as is_base,
          sum(debit - credit) as amount,
          sum(case when currency_code <> currency and currency <> ${base} then account_amount else debit - credit end) as counted,
          sum(currency_debit - currency_credit) as worth
        from ${accounts} join ${journalLines} on account_id = ${accounts.id} where targetable_id is not null group by 1, 2, 3, 4, 5`,
    ),
  )
  const heldBy = (type: string, id: number, sign: number) =>
    money
      .filter(one => one.type === type && one.id === id)
      .map(one => ({
        ...one,
        amount: sign * one.amount,
        counted: sign * one.counted,
        worth: sign * one.worth,
      }))
  /** Tells of claims what they are in the company's currency, and on an account with these lines. */
  const documented = (
    document: any,
    claims: Claim[],
    rates: { worth: number; total: number },
    held: Held[],
    lines: any[],
  ) => {
    const { id, model_name, currency } = document
    const own = held.find(one => one.own)?.own
    const line = lines.find(({ journal }) => journal.source_type === model_name && journal.source_id === id)
    const share = own && own !== currency ? (line.debit + line.credit) / rates.total : 1
    return claims.map(({ since, amount }): Documented => ({
      id,
      since,
      amount: amount * rates.worth,
      currency,
      open: amount,
      counted: amount * share,
    }))
  }

  const [owedByCustomers, sold] = [await ages('invoices/reports/days-overdue'), (await read('invoices/invoices')).data]
  for (const { targetable } of (await read('invoices/reports/balances')).records.data) {
    const lines = (await read(`invoices/reports/${targetable.id}/balance-transactions`)).transactions.data
    const held = heldBy(modelClass.customer, targetable.id, 1)
    const open = sold.filter(
      ({ customer_id, is_draft, is_canceled, balance }: any) =>
        customer_id === targetable.id && !is_draft && !is_canceled && balance.due > 0,
    )
    expectAges(
      `${targetable.company_name} owes`,
      held,
      owedByCustomers.filter(({ client_id }) => client_id === targetable.id),
      open.flatMap((invoice: any) => {
        const { balance, due_date, invoice_date, scheduled_payments, total: worth, currency_total: total } = invoice
        const claims = claimsOf(balance.due, endOf(due_date ?? invoice_date), scheduled_payments)
        return documented(invoice, claims, { worth: worth / total, total }, held, lines)
      }),
      await chargesOf(lines, 'currency_debit', modelClass.invoice),
    )
  }

  const [owedToSuppliers, bought] = [await ages('pms/reports/due-days'), (await read('pms/invoices')).data]
  for (const { targetable_id, name } of (await read('pms/reports/supplier-balance')).records.data) {
    const lines = (await read(`common/resources/suppliers/${targetable_id}/balance`)).data.transactions.data
    const held = heldBy(modelClass.supplier, targetable_id, -1)
    const open = bought.filter(
      ({ supplier_id, is_draft, canceled }: any) => supplier_id === targetable_id && !is_draft && !canceled,
    )
    expectAges(
      `supplier ${name} is owed`,
      held,
      owedToSuppliers.filter(({ supplier_name }) => supplier_name === name),
      open.flatMap((invoice: any) => {
        const { start_date, due_days, total, currency_total, paid_amount } = invoice
        // An invoice is overdue from the beginning of its day.
        const claims = claimsOf(total - paid_amount, endOf(start_date, due_days - 1))
        return documented(invoice, claims, { worth: currency_total / total, total }, held, lines)
      }),
      await chargesOf(lines, 'currency_credit', modelClass.pmsInvoice),
    )
  }
}
