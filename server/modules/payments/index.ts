/*
 * Gathers the functions and types of payments behind one import path, so callers need not know
 * which module holds them. Loading it also has effects: `./changed-currency` is imported for
 * nothing but what it does on load, and four tables are entered in a set shared with the core. The
 * default export then describes the app by functions filed under the names of needs.
 */
import { defineApp } from '../../core/app-module'
import { changingTables } from '../../core/events'
import './changed-currency'
import { bookOlderMoney, correctOlderMethods } from './older-money'
import { markPlanned } from './older-plans'
import { expenses, payments, revenues, scheduledPayments } from './tables'

// What other apps use of the payments. Endpoints and screens belong to finances, sales and purchases.
export { ageOfInstallment, ageSince, debtsByAge, debtsInAll, type Debts } from './ageing'
export { followDate } from './dates'
export { cancelExpense, collectExpense, deleteExpense, saveExpense } from './expenses'
export { incoming, outgoing, type MovementValues } from './flows'
export { worthsLeft } from './foreign-debts'
export { splitOff } from './installment-rows'
export {
  cancelInstallment,
  checkNoPlan,
  collect,
  collectInCash,
  collectingDocument,
  collectsOnInvoices,
  forgetCash,
  saveInstallment,
  type InstallmentValues,
} from './installments'
export { cancelPayment, owing, pay } from './pay'
export {
  allPaidOn,
  allPaidOutOn,
  definePayable,
  isPast,
  moneyPaid,
  mostPaidAtOnce,
  overdueBand,
  overdueOn,
  paidOn,
  paidOutAs,
  paidOutKind,
  paidOutOn,
  paidStatus,
  stillOwed,
  type Payable,
} from './payables'
export { expenseRecord, installmentRecord, paymentRecord, revenueRecord } from './record'
export { cancelRevenue, collectRevenue, deleteRevenue, saveRevenue } from './revenues'
export { installmentsOf } from './installment-bookings'
export { salesAndPayments } from './trade-figures'
export { keepAsPaid, syncPayable } from './sync'
export { enteredToday, takesBackBy } from './taking-back'

// Runs once, when this module is first loaded. A further table of payments has to be listed here
// to get into the shared set.
for (const table of [revenues, expenses, payments, scheduledPayments]) changingTables.add(table)

/**
 * The three functions are handed over without being called, so none of them runs on import.
 */
export default defineApp({
  endpoints: [],
  needs: {
    'worth of foreign money': bookOlderMoney,
    'planned payments': markPlanned,
    'collected checks and discounts taken back': correctOlderMethods,
  },
})
