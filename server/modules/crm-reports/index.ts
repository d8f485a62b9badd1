import { defineApp } from '../../core/app-module'
import * as clientReports from './clients'
import { dashboard } from './dashboard'
import * as salesReports from './sales'

/** The CRM's reports that read the facts of several apps. Each folder is a group of the menu. */
// prettier-ignore
const endpoints = [
  dashboard,
  ...Object.values(salesReports),
  ...Object.values(clientReports),
]

export default defineApp({
  endpoints,
  fieldNames: { call_id: ['Action ID', 'رقم الإجراء'], other_clients: ['Other Customers', 'باقي العملاء'] },
})
