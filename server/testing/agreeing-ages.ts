import { modelClass } from '@contract/models'
import { exactSum, sumOf } from '@contract/values'
import { expect } from 'vitest'
import type { Caller } from './company'

const day = 86_400_000
/** The columns of an ageing report: debts of up to so many days, the last with everything older. */
const bands = [30, 45, 60, 90, 120]

/** An amount that documents, installments or entries ask for, and the moment since which it is due. */
interface Claim {
  since: number
  amount: number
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
const claimsOf = (open: number, since: number, installments: any[], worth: number): Claim[] => {
  let rest = open
  const pending = installments
    .filter(({ status }) => status === 'pending')
    .map(({ pay_at, amount }) => ({ since: isOver(pay_at) ? Date.parse(pay_at) : endOf(pay_at), amount }))
    .toSorted((one, other) => one.since - other.since)
  return [...pending, { since, amount: Infinity }].map(claim => {
    const asked = Math.min(rest, claim.amount)
    rest -= asked
    return { since: claim.since, amount: asked * worth }
  })
}

/**
 * Checks that ageing hides no debt, and that none is older or younger than what asks for it: all debts of some age
 * together are no more than was claimed so long ago, and no less than later claims leave of the balance.
 */
const expectAges = (who: string, balance: number, aged: Aged[], claims: Claim[]) => {
  const owed = Math.max(0, balance)
  for (const [index, band] of bands.entries()) {
    const isOlder = (age: number) => age >= band
    const told = exactSum(aged.map(debt => isOlder(debt.due_days_group) && debt.total_amount))
    const claimed = exactSum(claims.map(claim => isOlder(bandOf(claim)) && claim.amount))
    const [least, most] = [Math.max(0, owed - sumOf(claims, 'amount') + claimed), Math.min(owed, claimed)]
    const message = `Of ${owed} that ${who}, ${told} is ${index ? `older than ${bands[index - 1]} days` : 'overdue'}`
    expect(told, `${message}, but at least ${least} must be`).toBeGreaterThan(least - 0.02)
    expect(told, `${message}, but at most ${most} can be`).toBeLessThan(most + 0.02)
  }
}

/** Checks the ages of what customers owe and of what is owed to suppliers. */
export const agreeingAges = async ({ owner }: { owner: Caller }) => {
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
      claims.push(...claimsOf(amount - sumOf<any>(paid, 'amount'), endOf(date), installments, 1))
    }
    return claims
  }
  const ages = async (report: string): Promise<any[]> => (await read(report)).reports.data

  const [owedByCustomers, sold] = [await ages('invoices/reports/days-overdue'), (await read('invoices/invoices')).data]
  for (const { targetable, base_amount } of (await read('invoices/reports/balances')).records.data) {
    const { transactions } = await read(`invoices/reports/${targetable.id}/balance-transactions`)
    const open = sold.filter(
      ({ customer_id, is_draft, is_canceled, balance }: any) =>
        customer_id === targetable.id && !is_draft && !is_canceled && balance.due > 0,
    )
    expectAges(
      `${targetable.company_name} owes`,
      base_amount,
      owedByCustomers.filter(({ client_id }) => client_id === targetable.id),
      [
        ...open.flatMap(({ balance, due_date, invoice_date, scheduled_payments, total, currency_total }: any) =>
          claimsOf(balance.due, endOf(due_date ?? invoice_date), scheduled_payments, total / currency_total),
        ),
        ...(await chargesOf(transactions.data, 'currency_debit', modelClass.invoice)),
      ],
    )
  }

  const [owedToSuppliers, bought] = [await ages('pms/reports/due-days'), (await read('pms/invoices')).data]
  for (const { targetable_id, name, total_amount } of (await read('pms/reports/supplier-balance')).records.data) {
    const { transactions } = (await read(`common/resources/suppliers/${targetable_id}/balance`)).data
    const open = bought.filter(
      ({ supplier_id, is_draft, canceled }: any) => supplier_id === targetable_id && !is_draft && !canceled,
    )
    expectAges(
      `supplier ${name} is owed`,
      total_amount,
      owedToSuppliers.filter(({ supplier_name }) => supplier_name === name),
      [
        // An invoice is overdue from the beginning of its day.
        ...open.map(({ start_date, due_days, currency_total, currency_rate, paid_amount }: any) => ({
          since: endOf(start_date, due_days - 1),
          amount: currency_total - paid_amount * currency_rate,
        })),
        ...(await chargesOf(transactions.data, 'currency_credit', modelClass.pmsInvoice)),
      ],
    )
  }
}
