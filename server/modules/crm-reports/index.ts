import { defineApp } from '../../core/app-module'
import callReports from './calls'
import * as clientReports from './clients'
import { dashboard } from './dashboard'
import marketingReports from './marketing'
import { marketingSample } from './marketing/seed'
import visitReports from './visits'
import expenses from './expenses'
import { projectReports } from './projects'
import * as salesReports from './sales'
import { subscriptionReports } from './subscriptions'

/** The CRM's reports that read the facts of several apps. Each folder is a group of the menu. */
// prettier-ignore
const endpoints = [
  dashboard,
  ...Object.values(salesReports),
  ...Object.values(clientReports),
  ...callReports,
  ...visitReports,
  ...marketingReports,
  ...expenses,
  ...subscriptionReports,
  ...projectReports,
]

export default defineApp({
  endpoints,
  sample: marketingSample,
  fieldNames: { call_id: ['Action ID', 'رقم الإجراء'], other_clients: ['Other Customers', 'باقي العملاء'] },
})
