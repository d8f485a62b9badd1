import type { CostShare } from '@contract/money'
import { getTableColumns, inArray } from 'drizzle-orm'
import { numbersOf } from '../../core/branch-numbers'
import type { Context } from '../../core/context'
import { one, record, shownOnlyWithout, type AnyRow, type RecordFrom } from '../../core/record'
import { say } from '../../core/texts'
import { accountRecord, costCenterRecord, walletFields, type WalletIds } from '../books'
import { costCenters } from '../books/tables'
import { shortMember } from '../team/members'
import { paidOutAs, payableOf } from './payables'
import { areKept, areReceiptsKept } from './taking-back'
import { expenses, payments, revenues, scheduledPayments, type InstallmentRow, type PaymentRow } from './tables'

// How the API shows revenues, expenses, payments and installments.

const isBank = (_: Context, rows: WalletIds[]) => rows.map(({ bank_account_id }) => bank_account_id !== null)

/** The cost centers of revenues or expenses. Each has its share as `cost`. */
const centralizedCosts = async (context: Context, rows: { shares: CostShare[] }[]) => {
  const ids = rows.flatMap(({ shares }) => shares.map(share => share.center_id))
  const centers = ids.length ? await costCenterRecord.select(context, inArray(costCenters.id, ids)) : []
  return rows.map(({ shares }) =>
    shares.flatMap(cost => centers.filter(({ id }) => id === cost.center_id).map(center => ({ ...center, cost }))),
  )
}

const member = one('member_id', () => shortMember)
const flowFields = {
  ...walletFields,
  member,
  ga_account: one('ga_account_id', () => accountRecord),
  centralized_costs: centralizedCosts,
}

/** The number by which people know the document of a revenue. */
const payableNumber = (context: Context, rows: Parameters<typeof payableOf>[0][]) =>
  numbersOf(context, rows.map(payableOf))

export const revenueRecord = record(revenues, {
  ...flowFields,
  is_of_others: shownOnlyWithout('gf_modify_revenues'),
  is_bank_revenue: isBank,
  /** The caller may neither lower it nor take it back. */
  is_kept: areReceiptsKept,
  payable_number: payableNumber,
})

export const expenseRecord = record(expenses, {
  ...flowFields,
  is_of_others: shownOnlyWithout('gf_modify_expenses'),
  is_bank_expense: isBank,
})

const paidDocuments = async (context: Context, rows: PaymentRow[]) => {
  const found = new Map<string, AnyRow>()
  for (const type of new Set(rows.map(row => row.payable_type))) {
    const kind = paidOutAs(type)?.record?.()
    const ids = rows.filter(row => row.payable_type === type).map(row => row.payable_id)
    for (const document of kind ? await kind.select(context, inArray(getTableColumns(kind.table).id, ids)) : [])
      found.set(`${type} ${document.id}`, document)
  }
  return rows.map(row => found.get(`${row.payable_type} ${row.payable_id}`) ?? null)
}

export const paymentRecord = record(payments, {
  ...walletFields,
  member,
  is_bank_payment: isBank,
  category: ({ locale }, rows: PaymentRow[]) =>
    rows.map(row => paidOutAs(row.payable_type)).map(kind => (kind ? { name: say(locale, kind.category) } : null)),
  payable: paidDocuments,
})

export const installmentRecord = record(scheduledPayments, {
  ...walletFields,
  is_bank_payment: isBank,
  /** The caller may neither lower it nor take it back. */
  is_kept: areKept,
  /** Changes when an installment is changed, so that an older form cannot undo what others have collected. */
  version: (_, rows: InstallmentRow[]) => rows.map(({ updated_at }) => updated_at),
})

export type Revenue = RecordFrom<typeof revenueRecord>
export type Expense = RecordFrom<typeof expenseRecord>
export type Payment = RecordFrom<typeof paymentRecord>
export type Installment = RecordFrom<typeof installmentRecord>
