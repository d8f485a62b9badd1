import { sql, type SQL } from 'drizzle-orm'
import type { ReportScope } from '../../core/report-scope'
import { actions, clients, followUps } from '../calls'
import { expenses } from '../expenses'
import { leads } from '../leads'
import { plannedVisits } from '../plans'
import { commissions, paymentLines, payments, saleLines, sales } from '../sales'
import { goals } from '../targets'

/** Returns the fact that a measure reads. If the totals are by item, facts of sales return single lines. */
export type Source<Fact extends SQL = SQL> = (scope: ReportScope, wanted: { byItem: boolean }) => Fact

/** What is added up over the rows of a fact. Measures with the same source are read together. */
export interface Measure {
  source: Source
  total(fact: SQL): SQL
  /** A column. `total` is worked out separately for each of its values, and the results are then added up. */
  per?: string
}

/** Example: `measure(acted, ({ is_visit }) => count(is_visit))`. A fact can be used as a source directly. */
export const measure = <Fact extends SQL>(source: Source<Fact>, total: (fact: Fact) => SQL): Measure => ({
  source,
  total,
})

export const sum = (value: SQL, only?: SQL) => sql`sum(${value}) ${only && sql`filter (where ${only})`}`
export const count = (only?: SQL) => sql`count(*) ${only && sql`filter (where ${only})`}`
const not = (condition: SQL) => sql`not ${condition}`

export const sold: Source<ReturnType<typeof sales>> = (scope, { byItem }) => (byItem ? saleLines : sales)(scope)
export const paidIn: Source<ReturnType<typeof payments>> = (scope, { byItem }) =>
  (byItem ? paymentLines : payments)(scope, { completed: true })
const earned = (scope: ReportScope) => commissions(scope)
const everSold: typeof sold = (scope, { byItem }) => (byItem ? saleLines : sales)(scope, { anyPeriod: true })
export const acted = (scope: ReportScope) => actions(scope)
const firstActed = (scope: ReportScope) => actions(scope, { first: true })
export const newClients = (scope: ReportScope) => clients(scope)
const allClients = (scope: ReportScope) => clients(scope, { anyPeriod: true })
const openFollowUps = (scope: ReportScope) => followUps(scope)
const newLeads = (scope: ReportScope) => leads(scope)
const spent = (scope: ReportScope) => expenses(scope)

/** The definition of each figure in the CRM's reports. */
export const measures = {
  /** With tax. */
  sales: measure(sold, order => sum(order.sales)),
  firstSales: measure(sold, order => sum(order.sales, order.is_first)),
  renewalSales: measure(sold, order => sum(order.sales, not(order.is_first))),
  tax: measure(sold, order => sum(order.tax)),
  /** Without tax. These three do not include returned goods. */
  netSales: measure(sold, order => sum(order.net)),
  cost: measure(sold, order => sum(order.cost)),
  profit: measure(sold, order => sum(order.profit)),
  quantity: measure(sold, order => sum(order.quantity)),
  /** On the day of the sale, and below zero on that of a return. */
  commission: measure(earned, line => sum(line.commission)),
  /** What is still owed today on the period's orders, without returned goods. */
  due: measure(sold, order => sum(order.due)),
  /** Of orders of all periods. */
  overdue: measure(everSold, order => sum(order.overdue)),

  /** On the day of each payment, after its discount, and below zero on that of a return. */
  collection: measure(paidIn, payment => sum(payment.collection)),
  firstCollection: measure(paidIn, payment => sum(payment.collection, payment.is_first)),
  renewalCollection: measure(paidIn, payment => sum(payment.collection, not(payment.is_first))),
  paid: measure(paidIn, payment => sum(payment.paid)),
  paymentDiscount: measure(paidIn, payment => sum(payment.payment_discount)),
  unconfirmed: measure(paidIn, payment => sum(payment.unconfirmed)),

  actions: measure(acted, () => count()),
  /** All actions that are not visits. */
  calls: measure(acted, action => count(not(action.is_visit))),
  firstCalls: measure(firstActed, action => count(not(action.is_visit))),
  visits: measure(acted, action => count(action.is_visit)),
  /** Customers with an action. One customer can belong to several groups, so the groups cannot be added up. */
  contacted: { ...measure(acted, () => sql`least(count(*), 1)`), per: 'customer_id' },
  /** In seconds. */
  duration: measure(acted, action => sum(action.duration)),
  callDuration: measure(acted, action => sum(action.duration, not(action.is_visit))),
  visitDuration: measure(acted, action => sum(action.duration, action.is_visit)),
  forecast: measure(acted, action => sum(action.forecast)),
  delayed: measure(openFollowUps, followUp => count(followUp.is_delayed)),
  scheduled: measure(openFollowUps, followUp => count(not(followUp.is_delayed))),
  planned: measure(plannedVisits, () => count()),
  visited: measure(plannedVisits, slot => sum(slot.visited)),

  newClients: measure(newClients, () => count()),
  contactedNewClients: measure(newClients, client => count(client.is_contacted)),
  buyingNewClients: measure(newClients, client => count(client.has_sales)),
  customerCost: measure(newClients, client => sum(client.cost)),
  allClients: measure(allClients, () => count()),
  leads: measure(newLeads, () => count()),
  leadCost: measure(newLeads, lead => sum(lead.cost)),
  freshLeadCost: measure(newLeads, lead => sum(lead.cost, lead.is_fresh)),
  oldLeadCost: measure(newLeads, lead => sum(lead.cost, not(lead.is_fresh))),

  callGoal: measure(goals, goal => sum(goal.call_goal)),
  salesGoal: measure(goals, goal => sum(goal.sales_goal)),
  expenses: measure(spent, expense => sum(expense.amount)),
}

/**
 * Sales, returns, cost or due for reports that also show what is overdue. Those have to read all orders anyway, so
 * these figures are taken from the same rows.
 */
export const besideOverdue = (word: 'sales' | 'returned' | 'cost' | 'profit' | 'due') =>
  measure(everSold, order => sum(order[word], order.is_of_period))

/** Sales or quantity for reports that also show commissions. Both are then added up over the same rows. */
export const besideCommission = (word: 'sales' | 'quantity'): Measure => ({ ...measures[word], source: earned })
