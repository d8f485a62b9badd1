/*
 * Turns the fields of a query into SQL conditions on calls, and adds conditions about calls to the
 * customer lists. A filter gets the raw query value and answers a condition, or undefined if
 * nothing was asked, which `and` then skips. Conditions on customers, items, units and tags are
 * wrapped in subselects, so they need no join in the query that uses them. Loading the module is
 * enough to register the customer side through `extendCustomers`.
 */
import { isTruthy } from '@contract/values'
import { and, eq, gte, inArray, isNotNull, isNull, not, or, sql, type SQL } from 'drizzle-orm'
import { now } from '../../core/dates'
import { asNumber } from '../../core/query'
import { byTextOf, during, equals, type ListFilter } from '../../core/resource'
import { byOwnValues } from '../common/own-fields'
import { tags } from '../common/tables'
import { customerFilters, extendCustomers, tagNames } from '../customers'
import { customers } from '../customers/tables'
import { realEstateItems } from '../real-estates/tables'
import { salesOrders } from '../sales/tables'
import { settingValue } from '../settings/values'
import { seesAllSales } from './access'
import { awaitsAnswer } from './comments'
import { callFields, callItems, calls, callTags, callUnits } from './tables'

/**
 * An undefined condition must stay undefined. Wrapped in the subselect, a filter that nobody asked
 * for would still drop the calls without a customer.
 */
export const withCustomers = (found: SQL | undefined) =>
  found && sql`${calls.customer_id} in (select ${customers.id} from ${customers} where ${found})`

/**
 * Looks the customer filter up when a query runs, not when the table below is built, so
 * `customerFilters` may still gain or replace entries after this module has loaded.
 */
const asCustomers =
  (name: string): ListFilter =>
  async (value, context) =>
    value ? withCustomers(await customerFilters[name](value, context)) : undefined

export const byCompanyName = byTextOf(calls.customer_id, [customers.company_name])

/** 1 finds each customer's first action, 0 all later ones, and "last_action" his last. */
export const byPlaceInOrder = (given: unknown) => {
  // 0 and false have to get past this check, because they ask for the later actions. A plain test
  // for falsy values would turn them into no filter at all.
  if (given === undefined || given === null || given === '') return undefined
  const column = given === 'last_action' ? customers.last_call_id : customers.first_call_id
  // `exists` gives true or false but not null, so `not` turns it round exactly. If the first calls
  // of all customers are 3 and 8, the negated form finds all calls but 3 and 8, also those without
  // a customer.
  const named = sql`exists (select 1 from ${customers} where ${column} = ${calls.id})`
  return given === 'last_action' || isTruthy(given) ? named : not(named)
}

export const withItems = (found: SQL | undefined) =>
  found && sql`${calls.id} in (select ${callItems.call_id} from ${callItems} where ${found})`

const withUnits = (found: SQL | undefined) =>
  found &&
  sql`${calls.id} in (select ${callUnits.call_id} from ${callUnits}
    join ${realEstateItems} on ${realEstateItems.id} = ${callUnits.unit_id} where ${found})`

const withTags = (found: SQL | undefined) =>
  found &&
  sql`${calls.id} in (select ${callTags.call_id} from ${callTags} join ${tags} on ${tags.id} = ${callTags.tag_id} where ${found})`

const byMinimumSales: ListFilter = (given, context) => {
  // An amount of 0 counts as not asked. For any other amount the context needs a member, unless
  // `seesAllSales` agrees, because his id is read below without a check.
  const least = asNumber(given)
  if (!least) return undefined
  const large = context.db.select({ id: salesOrders.id }).from(salesOrders).where(gte(salesOrders.sales, least))
  // Without this condition, somebody could find out hidden sales by trying one amount after the other.
  const seen = seesAllSales(context) ? undefined : eq(calls.representative_id, context.member!.id)
  return and(inArray(calls.sales_order_id, large), seen)
}

/** The filters for lists of calls, by the name of their query field. Apps further up may add their own. */
export const callFilters: Record<string, ListFilter> = {
  call_id: id => equals(calls.id, id),
  customer: id => equals(calls.customer_id, id),
  customer_name: byCompanyName,
  result: result => equals(calls.result, result),
  is_visit: visit => equals(calls.is_visit, visit),
  action_type: type => equals(calls.action_type, type),
  lead_id: id => equals(calls.lead_id, id),
  date_range: (range, context) => during(calls.created_at, range, context),
  country_code: code =>
    withCustomers(code === 'none' ? eq(customers.country_code, '') : equals(customers.country_code, code)),
  phone_number: asCustomers('phone_number'),
  customer_status_id: asCustomers('status_id'),
  customer_sub_status_id: asCustomers('sub_status_id'),
  // Several names widen the search: one matching tag is enough. Without any name the condition is
  // left out, since an empty list would find no call at all.
  tags: given => withTags(tagNames(given).length ? inArray(tags.name, tagNames(given)) : undefined),
  item_id: id => withItems(equals(callItems.item_id, id)),
  real_estate_item_id: id => withUnits(equals(callUnits.unit_id, id)),
  // A call belongs to a project by its own column or through one of its units, so either match is
  // enough.
  real_estate_project_id: id =>
    or(equals(calls.real_estate_project_id, id), withUnits(equals(realEstateItems.project_id, id))),
  minimum_sales: byMinimumSales,
  // A least value of 0 sets no condition, so calls whose possibility is null stay in the list.
  // With 0.5 they drop out, because null is not >= 0.5.
  possibility: least => (asNumber(least) ? sql`${calls.possibility} >= ${asNumber(least)}::float` : undefined),
  master_call_only: byPlaceInOrder,
  with_unanswered_comment: wanted => (isTruthy(wanted) ? awaitsAnswer : undefined),
  wait_listed: wanted => (isTruthy(wanted) ? eq(calls.wait_listed, true) : undefined),
  custom: byOwnValues(callFields, calls.custom),
}

const day = 24 * 3600_000

/**
 * A customer counts as buying for some days after an order. The company sets the number of days; without it, he counts
 * as buying for ever.
 */
const bySales: ListFilter = async (status, context) => {
  // A missing or unreadable number becomes NaN, which is not above 0, so no time limit applies.
  // The upper bound of about 100 years keeps the subtraction within the dates that JavaScript can
  // hold. With 30 days, orders count from 2,592,000,000 milliseconds ago.
  const days = Math.min(Number(await settingValue(context, 'crm', 'no_sales_customers_days')), 36_500)
  const lately = days > 0 ? gte(salesOrders.created_at, new Date(now(context).getTime() - days * day)) : undefined
  const buys = inArray(customers.id, context.db.select({ id: salesOrders.customer_id }).from(salesOrders).where(lately))
  return status === 'sales' ? buys : status === 'no_sales' ? not(buys) : undefined
}

extendCustomers({
  where: {
    // One call with this result is enough, whether or not it was the customer's last.
    result: (result, { db }) => {
      const ended = equals(calls.result, result)
      return ended && inArray(customers.id, db.select({ id: calls.customer_id }).from(calls).where(ended))
    },
    calls_count: state =>
      state === 'calleds'
        ? isNotNull(customers.last_call_id)
        : state === 'not_called'
          ? isNull(customers.last_call_id)
          : undefined,
    sales_status: bySales,
  },
})
