/*
 * Joins the endpoints of wallets, flows, payments, cash receipts, parties and reports into one
 * app, together with its sample data and the English and Arabic names of its fields. It also
 * passes on the two report functions that other apps call.
 */
import { defineApp } from '../../core/app-module'
import cashReceipts from './cash-receipts'
import flows from './flows'
import parties from './parties'
import payments from './payments'
import { reports } from './reports'
import { sample } from './seed'
import wallets from './wallets'

// What other apps use.
export { receivedChecks, type ReceivedCheck } from './reports/checks'
export { moneyHeld } from './reports/wallets'

export default defineApp({
  endpoints: [...wallets, ...flows, ...payments, ...cashReceipts, ...parties, ...reports],
  sample,
  fieldNames: {
    centralized_costs: ['Cost Centers', 'مراكز التكلفة'],
    check_status: ['Check Status', 'حالة الشيك'],
    currency_rate: ['Exchange Rate', 'سعر الصرف'],
    ga_account_code: ['Account', 'الحساب'],
    payable_id: ['Document', 'المستند'],
    payable_type: ['Document Type', 'نوع المستند'],
  },
})
