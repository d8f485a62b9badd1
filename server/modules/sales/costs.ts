/*
 * Manages the list of extra sales costs with their default amounts, and the extra costs entered on
 * a single order. Amounts are rounded in the base currency before they are stored, and negative
 * ones are refused. Each change to an order's costs ends in `renewCost`, which carries their sum
 * into the order's own totals.
 */
import type { PermissionKey } from '@contract/apps'
import { roundMoney } from '@contract/money'
import { exactSum, sumOf } from '@contract/values'
import { asc, eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { faultsOfNegatives, forbidden } from '../../core/refusal'
import { resource } from '../../core/resource'
import { updateRow } from '../../core/rows'
import { plainOf } from '../../core/search'
import { baseCurrency } from '../common/exchange-rates'
import { visibleOrder } from './access'
import { ordersPath } from './orders'
import { orderCostRecord, orderRecord, salesCostRecord } from './record'
import { salesCosts, salesOrderCosts } from './tables'

/**
 * A missing field stays missing, so an update that leaves the amount out does not touch it.
 */
const inMoney =
  <Field extends string>(field: Field) =>
  async (context: Context, values: { [K in Field]?: number }) => {
    if (values[field] !== undefined) values[field] = roundMoney(values[field], await baseCurrency(context))
  }

/**
 * Replaces the old extra cost within the total instead of adding up the order's lines again. With
 * a total of 200 that includes 20, and costs that now sum to 35, it stores 200 - 20 + 35 = 215.
 * This holds only while `extra_cost` and `total_cost` are changed together.
 */
const renewCost = async (context: Context) => {
  const before = await visibleOrder(context, context.params.order, { hold: true, toChange: true })
  const { db } = context
  const costs = await db.select().from(salesOrderCosts).where(eq(salesOrderCosts.order_id, before.id))
  const extra_cost = sumOf(costs, 'cost_amount')
  const total_cost = exactSum([before.total_cost, -before.extra_cost, extra_cost])
  await updateRow(context, orderRecord, before, { extra_cost, total_cost })
}

/**
 * The rights of the extra costs ask only for viewing, even for changes, so `check` and `remove`
 * must call this as well.
 */
const checkMayChange = ({ can }: Context) => {
  if (!can('common_sales_orders_create', 'common_sales_orders_update')) throw forbidden()
}

const [view, manage]: PermissionKey[] = ['common_sales_costs_view', 'common_sales_costs_create']

export default [
  ...resource('modules/common/resources/sales-costs', salesCostRecord, {
    fields: ['name', 'default_cost'],
    search: ['name'],
    order: [plainOf(salesCosts.name)],
    rights: { view: [view, manage], create: manage, update: manage, delete: manage },
    complete: inMoney('default_cost'),
    check: (_context, values) => faultsOfNegatives(values, ['default_cost']),
  }),
  ...resource(`${ordersPath}/{order}/extra-costs`, orderCostRecord, {
    fields: ['cost_id', 'cost_amount'],
    order: [asc(salesOrderCosts.id)],
    scope: async (context, purpose) => {
      const { id } = await visibleOrder(context, context.params.order, { toChange: purpose !== 'view' })
      return eq(salesOrderCosts.order_id, id)
    },
    rights: { view, create: view, update: view, delete: view },
    complete: async (context, values) => {
      // The order comes from the path and overwrites any `order_id` among the values.
      values.order_id = (await visibleOrder(context, context.params.order, { toChange: true })).id
      await inMoney('cost_amount')(context, values)
    },
    check: (context, values) => {
      checkMayChange(context)
      return faultsOfNegatives(values, ['cost_amount'])
    },
    saved: renewCost,
    // The row must be gone before `renewCost` runs, because that sums what is still stored.
    remove: async (context, { id }) => {
      checkMayChange(context)
      await context.db.delete(salesOrderCosts).where(eq(salesOrderCosts.id, id))
      await renewCost(context)
    },
  }),
]
