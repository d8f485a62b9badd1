/*
 * Builds the value and label pairs for choices about money from the lists in the contract. A value
 * added to one of those lists appears here by itself, but needs a translation under the matching
 * key.
 */
import { checkStatuses, expenseMethods, expenseTypes, paymentMethods } from '@contract/payments'
import { t } from '@/core/i18n'

/**
 * Translates when called. The lists below are therefore functions: stored arrays would keep the
 * language of the first load.
 */
const options = <Value>(values: readonly Value[], labelOf: (value: Value) => string) =>
  values.map(value => ({ value, label: t(labelOf(value)) }))

/** The options for forms and lists about money, in the current language. */
export const gfOptionLists = {
  // The values are numbers: 0 is a treasury and 1 is a bank.
  accountTypeOptions: () => options([0, 1], isBank => (isBank ? 'shared.bank' : 'shared.treasury')),
  paymentMethodOptions: () =>
    options(paymentMethods, method => (method === 'other' ? 'shared.other' : `shared.payment_method_${method}`)),
  // A method `cash` would get the key `gf.revenue_method_cash`, while `other` has a general text.
  revenueMethodOptions: () =>
    options(paymentMethods, method => (method === 'other' ? 'gf.other' : `gf.revenue_method_${method}`)),
  expenseMethodOptions: () =>
    options(expenseMethods, method => (method === 'other' ? 'shared.other' : `shared.expense_method_${method}`)),
  checkStatusOptions: () => options(checkStatuses, status => `gf.check_status_${status}`),
  expenseTypeOptions: () => options(expenseTypes, type => `shared.expense_type_${type}`),
}
