/*
 * Provides the store for payments, revenues and expenses. Revenues and expenses behave alike, so
 * their actions are made by two functions that take the list to work on.
 */
import type { Expense, Payment, Revenue } from '@server/modules/payments/record'
import type { Id } from '@/core/crud'
import { appStore, collection, type CollectionTools } from '@/core/store'

export type { Expense, Payment, Revenue }

const collecting = (list: CollectionTools<Revenue> | CollectionTools<Expense>) => (id: Id) =>
  list.at(`/${id}/collect`).store()

/** Asks for confirmation. The row stays in its list, marked as canceled. */
const canceling = (list: CollectionTools<Revenue> | CollectionTools<Expense>) => async (id: Id) => {
  // Looked up before the request, because its name, if it has one, goes into the question next to
  // the id. A row that is not found leaves just the id.
  const row = await list.find(id)
  await list.at('/cancel').destroy(id, true, {
    forcePost: true,
    crudUpdate: false,
    alertMessage: 'gf.cancel_question',
    alertAction: 'gf.cancel_record',
    record: [`#${id}`, row && 'name' in row && row.name].filter(Boolean).join(' '),
  })
  // Reached only after the request has succeeded, since a declined question rejects above. The
  // time is that of the browser and stands in until the list is fetched again.
  if (row) row.canceled_at = new Date().toISOString()
}

export const useGfStore = appStore(
  'general-finances',
  'modules/general-finances',
  { payments: collection<Payment>(), revenues: collection<Revenue>(), expenses: collection<Expense>() },
  ({ revenues, expenses }) => ({
    collectRevenue: collecting(revenues),
    collectExpense: collecting(expenses),
    cancelRevenue: canceling(revenues),
    cancelExpense: canceling(expenses),
    getUsualRevenueAccount: () => revenues.read<{ name: string }>('/usual-account'),
    getUsualExpenseAccount: () => expenses.read<{ name: string }>('/usual-account'),
  }),
)
