/*
 * Keeps cash receipts, expenses and expense categories as three server collections in one store,
 * and adds two ways of reading categories: a search and a lookup by id.
 */
import type { ExpenseCategory } from '@server/modules/expenses/categories'
import type { CashExpense } from '@server/modules/expenses/expenses'
import type { CashReceipt } from '@server/modules/finances/cash-receipts'
import type { AnyRecord, Id } from '@/core/crud'
import { appStore, collection, type FetchOptions } from '@/core/store'

export type { CashExpense, CashReceipt, ExpenseCategory }

export const useCommonCashStore = appStore(
  'common-cash',
  'modules/common/cash',
  {
    cash_receipts: collection<CashReceipt>({ path: '/receipts' }),
    expenses: collection<CashExpense>(),
    expense_categories: collection<ExpenseCategory>({ path: '/expenses-categories', listUpdate: false }),
  },
  ({ expense_categories: categories }) => ({
    // The default `{}` lets callers leave out the options, since taking `dontStore` from undefined
    // would throw. The flag goes on to `fetch` unchanged.
    searchExpenseCategories: (params?: AnyRecord, { dontStore }: FetchOptions = {}) =>
      categories.at('/search').fetch(params, dontStore),
    /** The subcategories of a category. -1 returns the top level. */
    getExpenseCategory: (id: Id, params?: AnyRecord) => categories.read<ExpenseCategory[]>(`/${id}`, params),
  }),
)
