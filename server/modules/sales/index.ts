/*
 * Puts the sales module together as one app. The endpoint lists of its parts are joined into a
 * single list and handed to defineApp with the sample data, a timed routine and names for a field.
 * The re-exports give other apps one place to import from, so moving a function between the
 * module's files only needs a change here.
 */
import { defineApp } from '../../core/app-module'
import cashBox from './cash-box'
import chains from './chains'
import costs from './costs'
import installments from './installments'
import offers from './offers'
import orders from './orders'
import { sample } from './seed'
import subscriptions, { renewSubscriptions } from './subscriptions'

// What apps further up use of the sales.
export { defineChainedDocument } from './chains'
export { findOrder, orderReference, rateOfPayments, syncInvoicedOrder, tieOrder } from './documents'
export {
  commissions,
  creditCallsTo,
  ofInstallmentDates,
  ofOrder,
  ofPlan,
  paidInPeriod,
  paymentLines,
  payments,
  saleLines,
  sales,
  type FactOptions,
  type PaymentOptions,
} from './facts'
export { enterInstallment, longestPlan, withdrawInstallment } from './installments'
export { ordersForCallOf, visibleOrder } from './access'
export { costOfLine } from './lines'
export { ordersPath } from './orders'
export { ownsOrder, printsOwner, refuseOrder } from './owned'
export { paidUpOrders, returnedOrders, standingOrders } from './paid-up'
export { orderRecord, type SalesOrder } from './record'
export { downPayment } from './seed'
export { billing } from './order-worth'
export { renewSubscriptions } from './subscriptions'
export { texts } from './texts'
export { boughtOf, keepUnitsFree } from './units'

/**
 * The routine has an interval of 60 minutes and runs the same renewSubscriptions that is exported
 * above, so a change to it reaches both.
 */
export default defineApp({
  endpoints: [...orders, ...costs, ...installments, ...subscriptions, ...offers, ...chains, ...cashBox],
  sample,
  routines: { renew_subscriptions: { everyMinutes: 60, run: renewSubscriptions } },
  fieldNames: { target_value: ['Condition', 'الشرط'] },
})
