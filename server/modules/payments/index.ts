import { defineApp } from '../../core/app-module'
import { changingTables } from '../../core/events'
import { expenses, payments, revenues, scheduledPayments } from './tables'

// What other apps use of the payments. Endpoints and screens belong to finances, sales and purchases.
export { cashSales } from './cash-sales'
export * from './expenses'
export type { FlowValues, MovementValues } from './flows'
export {
  cancelInstallment,
  collect,
  collectInCash,
  collectingDocument,
  forgetCash,
  saveInstallment,
  type InstallmentValues,
} from './installments'
export { cancelPayment, owing, pay } from './pay'
export {
  definePayable,
  isPast,
  mostPaidAtOnce,
  overdueBand,
  overdueOn,
  paidOn,
  paidOnOrder,
  paidOutAs,
  paidOutKind,
  paidOutOn,
  allPaidOn,
  allPaidOutOn,
  paidStatus,
  stillOwed,
  type Payable,
} from './payables'
export * from './record'
export * from './revenues'
export { installmentsOf } from './settle'
export { keepAsPaid, syncPayable } from './sync'

for (const table of [revenues, expenses, payments, scheduledPayments]) changingTables.add(table)

export default defineApp({ endpoints: [] })
