import { callResults, progressSteps, stepOf } from '@contract/crm'
import { and, eq, isNotNull, sql, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { fact, factDates } from '../../core/facts'
import type { ReportScope } from '../../core/report-scope'
import { equals } from '../../core/resource'
import { askedTags, customerDimensions, ofCustomer, ofTags } from '../customers'
import { customers } from '../customers/tables'
import { ofItem } from '../items'
import { items } from '../items/tables'
import { creditCallsTo, ofOrder, type FactOptions } from '../sales'
import { followUpMember } from './access'
import { byPlaceInOrder } from './filters'
import { isDelayed } from './follow-ups'
import { callItems, calls, callSaleItems, callTags } from './tables'

/** Filters by the fields of an action, for every fact that joins `calls`. Empty if the query asks for none. */
const ofAction = ({ context: { query } }: ReportScope) =>
  and(
    equals(calls.id, query.call_id),
    equals(calls.result, query.result),
    equals(calls.is_visit, query.is_visit),
    equals(calls.action_type, query.action_type),
    byPlaceInOrder(query.master_call_only),
  )

creditCallsTo({ table: calls, id: calls.id, member: calls.representative_id })

ofOrder.add((scope, { call_id }) => {
  const asked = ofAction(scope)
  return asked && sql`${call_id} in (select ${calls.id} from ${calls} where ${asked})`
})

ofTags.add((scope, { call_id }) => {
  const asked = call_id && askedTags(scope)
  return asked && sql`${call_id} in (select ${callTags.call_id} from ${callTags} where ${callTags.tag_id} in ${asked})`
})

/** The items of an action are those that were talked about and those that it sold. */
const withAskedItems = (scope: ReportScope) => {
  const asked = ofItem(scope)
  const naming = (table: typeof callItems | typeof callSaleItems) =>
    sql`select ${table.call_id} from ${table} join ${items} on ${items.id} = ${table.item_id} where ${asked}`
  return asked && sql`${calls.id} in (${naming(callItems)} union all ${naming(callSaleItems)})`
}

const callsOf = (scope: ReportScope, conditions: (SQL | undefined)[], joined = sql``) => sql`
  ${calls} left join ${customers} on ${customers.id} = ${calls.customer_id} and ${scope.company(customers)} ${joined}
  where ${and(
    scope.company(calls),
    ...conditions,
    scope.filtered(calls),
    ofCustomer(scope),
    ofTags(scope, { customer_id: calls.customer_id, call_id: calls.id }),
    ofAction(scope),
  )}`

const actionDimensions = {
  call_id: calls.id,
  customer_id: calls.customer_id,
  ...customerDimensions,
  action_type: calls.action_type,
  is_visit: calls.is_visit,
  result: calls.result,
}

const madeInPeriod = (scope: ReportScope, { anyPeriod }: FactOptions) => [
  scope.member(calls.representative_id),
  anyPeriod ? undefined : scope.during(calls.created_at),
]

const actionColumns = (scope: ReportScope) => ({
  ...actionDimensions,
  ...factDates(scope, calls.created_at),
  member_id: calls.representative_id,
})

/** Gives each value of a column the number of its step towards a sale; 0 for all other values. */
const stepBy = (column: PgColumn, steps: [value: string, step: number][]) => {
  const cases = steps.map(([value, step]) => sql`when ${value} then ${step}::int`)
  return sql`(case ${column} ${sql.join(cases, sql` `)} else 0 end)`
}
const resultSteps = callResults.map((result): [string, number] => [result, progressSteps[stepOf(result)]])

interface ActionOptions extends FactOptions {
  /** Only each customer's first action. All later calls are follow calls. */
  first?: boolean
}

/** One row for each call, visit and meeting. Its sale is the order that has its id as `call_id`. */
export const actions = (scope: ReportScope, options: ActionOptions = {}) =>
  fact(
    options.as ?? 'actions',
    {
      ...actionColumns(scope),
      reason: calls.reason,
      step: stepBy(calls.result, resultSteps),
      visit_type: calls.visit_type,
      location: calls.location,
      /** In seconds. */
      duration: calls.duration,
      possibility: calls.possibility,
      forecast: calls.forecasted_sales,
      delivery_at: calls.delivery_at,
      is_contracted: isNotNull(calls.sales_order_id),
      total_items: sql`(select coalesce(sum(${callSaleItems.quantity}), 0) from ${callSaleItems} where ${callSaleItems.call_id} = ${calls.id})`,
    },
    callsOf(scope, [
      ...madeInPeriod(scope, options),
      options.first ? eq(customers.first_call_id, calls.id) : undefined,
      withAskedItems(scope),
    ]),
  )

/** One row for each item that was talked about in an action. */
export const actionItems = (scope: ReportScope, options: FactOptions = {}) =>
  fact(
    options.as ?? 'action_items',
    { ...actionColumns(scope), item_id: items.id, item_name: items.name, item_category_id: items.category_id },
    callsOf(
      scope,
      [...madeInPeriod(scope, options), ofItem(scope)],
      sql`join ${callItems} on ${callItems.call_id} = ${calls.id} join ${items} on ${items.id} = ${callItems.item_id}`,
    ),
  )

/** One row for each sale item of an action. It has only been offered; it becomes a sale through an order. */
export const actionSaleItems = (scope: ReportScope) =>
  fact(
    'action_sale_items',
    { ...actionColumns(scope), item_id: items.id, item_name: items.name, quantity: callSaleItems.quantity },
    callsOf(
      scope,
      [...madeInPeriod(scope, {}), ofItem(scope)],
      sql`join ${callSaleItems} on ${callSaleItems.call_id} = ${calls.id} join ${items} on ${items.id} = ${callSaleItems.item_id}`,
    ),
  )

/** One row for each open follow-up, on its date. */
export const followUps = (scope: ReportScope, { anyPeriod, as = 'follow_ups' }: FactOptions = {}) => {
  const due = calls.open_follow_up_at
  return fact(
    as,
    {
      ...actionDimensions,
      ...factDates(scope, due),
      member_id: followUpMember,
      wait_listed: calls.wait_listed,
      /** All others are scheduled. */
      is_delayed: isDelayed(scope.context),
    },
    callsOf(scope, [
      isNotNull(due),
      scope.member(followUpMember),
      anyPeriod ? undefined : scope.during(due),
      withAskedItems(scope),
    ]),
  )
}

/** One row for each customer who was created in the period, or with `anyPeriod` for every customer. */
export const clients = (scope: ReportScope, { anyPeriod, as = 'clients' }: FactOptions = {}) => {
  const asked = and(ofAction(scope), withAskedItems(scope))
  const tags = askedTags(scope)
  const withAction = (found: SQL) => sql`${customers.id} in (select ${calls.customer_id} from ${calls} where ${found})`
  const tagged = ofTags(scope, { customer_id: customers.id })
  const taggedCall = sql`${calls.id} in (select ${callTags.call_id} from ${callTags} where ${callTags.tag_id} in ${tags})`
  return fact(
    as,
    {
      customer_id: customers.id,
      ...customerDimensions,
      ...factDates(scope, customers.created_at),
      member_id: customers.member_id,
      kind_id: customers.kind_id,
      sub_kind_id: customers.sub_kind_id,
      creation_method: customers.creation_method,
      costing_type: customers.costing_type,
      cost: customers.cost,
      first_call_id: customers.first_call_id,
      last_call_id: customers.last_call_id,
      is_contacted: isNotNull(customers.first_call_id),
      has_sales: isNotNull(customers.first_order_id),
      /** 0 if the customer was never contacted. */
      step: stepBy(customers.crm_progress, Object.entries(progressSteps)),
    },
    sql`${customers} where ${and(
      scope.company(customers),
      scope.member(customers.member_id),
      scope.filtered(customers),
      anyPeriod ? undefined : scope.during(customers.created_at),
      ofCustomer(scope),
      tags && sql`(${tagged} or ${withAction(taggedCall)})`,
      asked && withAction(asked),
    )}`,
  )
}
