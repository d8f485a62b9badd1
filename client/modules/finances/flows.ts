/*
 * Holds a table with one entry for revenues and one for expenses. Most of its values are keys that
 * point elsewhere: lists and actions of the finance store, a permission and texts to translate.
 * The names under `collect`, `cancel` and `usualAccount` must stay equal to those of the actions
 * in store.ts. Two helpers then turn a single record into a label and a badge.
 */
import { models_translations } from '@contract/models'
import type { Badge } from '@/components/list/columns'
import { t } from '@/core/i18n'
import { gfOptionLists } from './options'
import type { Expense, Revenue } from './store'

export type FlowRecord = Revenue | Expense

/** Revenues and expenses share one page and one form. This defines their differences. */
export const flows = {
  revenue: {
    collection: 'revenues',
    modify: 'gf_modify_revenues',
    bankFlag: 'is_bank_revenue',
    collect: 'collectRevenue',
    cancel: 'cancelRevenue',
    usualAccount: 'getUsualRevenueAccount',
    automaticHint: 'gf.automatic_revenue',
    methods: gfOptionLists.revenueMethodOptions,
    methodLabel: 'gf.revenue_method',
    accountLabel: 'gf.revenue_type',
    titles: ['gf.create_revenue', 'gf.update_revenue'],
    collectLabel: 'gf.mark_as_collected',
  },
  expense: {
    collection: 'expenses',
    modify: 'gf_modify_expenses',
    bankFlag: 'is_bank_expense',
    collect: 'collectExpense',
    cancel: 'cancelExpense',
    usualAccount: 'getUsualExpenseAccount',
    automaticHint: 'gf.automatic_expense',
    methods: gfOptionLists.expenseMethodOptions,
    methodLabel: 'shared.expense_method',
    accountLabel: 'shared.expense_type',
    titles: ['gf.create_expense', 'gf.update_expense'],
    collectLabel: 'gf.mark_as_paid',
  },
} as const

/**
 * Follows the keys of the table, so a new entry there also widens this type.
 */
export type FlowKind = keyof typeof flows

/** The kind of document for a revenue, such as "Sales Invoice". */
export const documentKind = ({ payable_type }: Partial<Revenue>) => t(models_translations[payable_type ?? ''] ?? '')

export const stateOf = ({ canceled_at, is_collected }: Partial<FlowRecord>): Badge => {
  // Cancellation comes first because canceling sets `canceled_at` and leaves `is_collected` as it
  // was. A collected revenue that is canceled later must show as canceled.
  if (canceled_at) return ['shared.canceled', 'danger']
  return is_collected ? ['shared.published_document', 'success'] : ['shared.pending', 'secondary']
}
