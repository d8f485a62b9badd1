/*
 * Answers the CRM dashboard with one object of goals, calls, sales, clients, lead costs and usage.
 * Single figures come from one `overall` call, order figures from totals by payment type and
 * country, and the daily lists from totals over this month. Follow-up calls and clients without
 * contact are not measured but worked out by subtraction.
 */
import { sumOf } from '@contract/values'
import { sql } from 'drizzle-orm'
import { overThisMonth, type ReportScope } from '../../core/report-scope'
import { trafficOfYear } from '../../core/traffic'
import { storageOf } from '../files/storage'
import { crmFigures } from './frame'
import { besideOverdue, measures, type Measure } from './measures'
import { overall, totals } from './totals'

const figures = {
  callGoal: measures.callGoal,
  salesGoal: measures.salesGoal,
  calls: measures.calls,
  mainCalls: measures.firstCalls,
  seconds: measures.callDuration,
  visits: measures.visits,
  clients: measures.newClients,
  contacted: measures.contactedNewClients,
  freshCost: measures.freshLeadCost,
  oldCost: measures.oldLeadCost,
}

/**
 * All six share a source that reads orders of any period, because `overdue` needs them. The other
 * five filter on `is_of_period`, so an order from outside the period can add to `overdue` but
 * nothing to `sales_amount`.
 */
const ofOrders = {
  sales_amount: besideOverdue('sales'),
  returned_amount: besideOverdue('returned'),
  total_cost: besideOverdue('cost'),
  profit: besideOverdue('profit'),
  due_amount: besideOverdue('due'),
  overdue: measures.overdue,
}

/**
 * The day's label has no year: 14 March becomes `03-14`. It is unambiguous only while the scope
 * stays within one year.
 */
const daysOfThisMonth = <Measures extends Record<string, Measure>>(scope: ReportScope, measure: Measures) =>
  scope.rows(totals(overThisMonth(scope), { create_day: ({ day }) => sql<string>`to_char(${day}, 'MM-DD')` }, measure))

/** Always for the whole company, whoever asks. Storage is in bytes, bandwidth in units of 1,024 bytes. */
const usage = async ({ context }: ReportScope) => {
  const { used, free } = await storageOf(context)
  // The position gives the month, so index 0 must be January. A value of 1,048,576 bytes becomes
  // 1024.
  const months = await trafficOfYear(context)
  return {
    storage: used + free,
    usedStorage: used,
    yearlyBandwidthUsage: months.map((bytes, index) => ({ month: index + 1, total_bandwidth_usage: bytes / 1024 })),
  }
}

/**
 * With 10 calls of which 4 are first ones, `follow_call` is 6. Overdue amounts are summed before
 * the filter on `orders`, so a group with nothing but overdue money still counts in
 * `salesOverDueCollection` although it has no line in `salesStatistics`.
 */
export const dashboard = crmFigures('dashboard', async scope => {
  const { calls, mainCalls, visits, clients, contacted, ...found } = await overall(scope, figures)
  const orders = await scope.rows(totals(scope, ['payment_type', 'country_code'], ofOrders))
  return {
    targets: { call_goal: found.callGoal, call_sales_goal: found.salesGoal },
    calls: { main_call: { total: mainCalls }, follow_call: { total: calls - mainCalls }, visit: { total: visits } },
    callStatistics: { call: { total_calls: calls, calls_duration: found.seconds }, visit: { total_calls: visits } },
    salesOverDueCollection: sumOf(orders, 'overdue'),
    salesStatistics: orders
      .map(({ overdue: _, ...sold }) => sold)
      .filter(sold => sold.sales_amount || sold.total_cost || sold.profit || sold.due_amount),
    clients: { contacted: { total: contacted }, not_contacted: { total: clients - contacted } },
    leads: { fresh: { total_cost: found.freshCost }, old: { total_cost: found.oldCost } },
    monthlySales: await daysOfThisMonth(scope, { sales_amount: measures.sales }),
    monthlyCollections: await daysOfThisMonth(scope, { collection_amount: measures.collection }),
    leadCosts: await daysOfThisMonth(scope, { amount: measures.leadCost }),
    ...(await usage(scope)),
  }
})
