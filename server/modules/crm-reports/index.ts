import { defineApp } from '../../core/app-module'
import callReports from './calls'
import * as clientReports from './clients'
import collectionReports from './collection'
import { dashboard } from './dashboard'
import marketingReports from './marketing'
import memberReports from './members'
import { fieldNames } from './texts'
import visitReports from './visits'
import expenses from './expenses'
import { projectReports } from './projects'
import * as salesReports from './sales'
import { subscriptionReports } from './subscriptions'

/** The CRM's reports that combine facts of several apps. Each folder is a group in the menu. */
// prettier-ignore
const endpoints = [
  dashboard,
  ...Object.values(salesReports),
  ...Object.values(clientReports),
  ...collectionReports,
  ...memberReports,
  ...callReports,
  ...visitReports,
  ...marketingReports,
  ...expenses,
  ...subscriptionReports,
  ...projectReports,
]

export default defineApp({ endpoints, fieldNames })
