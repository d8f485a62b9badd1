import { inOrder } from '../core/app-module'
// Imported for their tables, which exist whether an app uses them or not.
import '../core/routines'
import '../core/tasks'
import account from './account'
import accounting from './accounting'
import activities from './activities'
import afterSale from './after-sale'
import api from './api'
import approvals from './approvals'
import assets from './assets'
import attendance from './attendance'
import audits from './audits'
import auth from './auth'
import automation from './automation'
import bookings from './bookings'
import books from './books'
import callLogs from './call-logs'
import calls from './calls'
import campaigns from './campaigns'
import central from './central'
import common from './common'
import complaints from './complaints'
import contracts from './contracts'
import crmReports from './crm-reports'
import customers from './customers'
import education from './education'
import expenses from './expenses'
import exportOrders from './export-orders'
import files from './files'
import finances from './finances'
import helpDesk from './help-desk'
import hotels from './hotels'
import invoices from './invoices'
import items from './items'
import leads from './leads'
import locations from './locations'
import marketplace from './marketplace'
import meetings from './meetings'
import messages from './messages'
import orderTracks from './order-tracks'
import overview from './overview'
import payments from './payments'
import people from './people'
import planner from './planner'
import plans from './plans'
import printing from './printing'
import production from './production'
import projects from './projects'
import purchases from './purchases'
import quotations from './quotations'
import ratings from './ratings'
import realEstateReports from './real-estate-reports'
import realEstates from './real-estates'
import realtime from './realtime'
import recruitment from './recruitment'
import sales from './sales'
import sessions from './sessions'
import settings from './settings'
import smartForms from './smart-forms'
import socialMedia from './social-media'
import stock from './stock'
import supplierQuotations from './supplier-quotations'
import suppliers from './suppliers'
import targets from './targets'
import tasks from './tasks'
import team from './team'
import tenancy from './tenancy'
import till from './till'
import timers from './timers'
import warehouses from './warehouses'
import website from './website'

/** Apps that all others share. They may use each other. */
const shared = [
  central,
  tenancy,
  auth,
  account,
  settings,
  team,
  common,
  files,
  realtime,
  activities,
  approvals,
  printing,
  api,
  audits,
  timers,
]

/**
 * All apps from the bottom up. An app may import only from apps before it; the lint step checks that. Needs and sample
 * data are also made in this order.
 */
export const apps = inOrder([
  ...shared,

  // The books
  books,
  accounting,

  // Whom and what the company trades with
  customers,
  suppliers,
  items,
  realEstates,

  // Money and goods on the move
  stock,
  payments,
  finances,
  assets,

  // The people and their pay
  people,
  attendance,
  ratings,
  recruitment,

  // The trade
  warehouses,
  purchases,
  sales,
  invoices,

  // The trade of each kind of company
  till,
  marketplace,
  orderTracks,
  production,
  afterSale,
  education,
  hotels,
  bookings,

  // Winning and keeping customers
  locations,
  calls,
  callLogs,
  plans,
  leads,
  targets,
  contracts,
  sessions,
  projects,
  quotations,
  supplierQuotations,
  complaints,
  expenses,
  meetings,

  // Work and help
  tasks,
  planner,
  helpDesk,
  smartForms,

  // Reaching customers
  messages,
  campaigns,
  website,
  socialMedia,
  automation,

  // Reports over all of it
  crmReports,
  realEstateReports,
  exportOrders,
  overview,
])

export const endpoints = apps.flatMap(app => app.endpoints)
