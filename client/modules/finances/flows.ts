import type { Badge } from '@/components/list/columns'
import { gfOptionLists } from './options'
import type { Expense, Revenue } from './store'

export type FlowRecord = Revenue | Expense

/** Revenues and expenses are one page and one form; this is where they differ. */
export const flows = {
  revenue: {
    collection: 'revenues',
    bankFlag: 'is_bank_revenue',
    collect: 'collectRevenue',
    cancel: 'cancelRevenue',
    methods: gfOptionLists.revenueMethodOptions,
    methodLabel: 'gf.revenue_method',
    accountLabel: 'gf.revenue_type',
    titles: ['gf.create_revenue', 'gf.update_revenue'],
    collectLabel: 'gf.mark_as_collected',
  },
  expense: {
    collection: 'expenses',
    bankFlag: 'is_bank_expense',
    collect: 'collectExpense',
    cancel: 'cancelExpense',
    methods: gfOptionLists.expenseMethodOptions,
    methodLabel: 'shared.expense_method',
    accountLabel: 'shared.expense_type',
    titles: ['gf.create_expense', 'gf.update_expense'],
    collectLabel: 'gf.mark_as_paid',
  },
} as const

export type FlowKind = keyof typeof flows

export const stateOf = ({ canceled_at, is_collected }: Partial<FlowRecord>): Badge => {
  if (canceled_at) return ['shared.canceled', 'danger']
  return is_collected ? ['shared.published', 'success'] : ['shared.pending', 'secondary']
}
