/*
 * Serves the plans that say how much of which items a customer can use up in sessions. Both access
 * and checks go by the plan's customer. The sessions build on it: they lock a plan's row through
 * `planResource`, read its stored lines through `planLines` and share the check for negative
 * amounts.
 */
import { carriers } from '@contract/carriers'
import type { Context } from '../../core/context'
import { linesOf } from '../../core/lines'
import { one, only, record, type RecordFrom } from '../../core/record'
import type { FieldErrors } from '../../core/refusal'
import { during, resource } from '../../core/resource'
import { faultOfCustomer, ofOpenableCustomers, shortCustomer } from '../customers'
import { shortItem } from '../items'
import { ownsOrder } from '../sales'
import { salesOrders } from '../sales/tables'
import { planItems, sessionPlans } from './tables'

export const plansPath = 'modules/crm/sessions/plans'

/**
 * Zero passes. The lines of plans and of sessions both use this check.
 */
export const notNegative = (_context: Context, { consumption }: { consumption: number }): FieldErrors | void =>
  consumption < 0 ? { consumption: 'wrong' } : undefined

export const planLines = linesOf(planItems, 'plan_id', { fields: ['item_id', 'consumption'], check: notNegative })

const planRecord = record(sessionPlans, {
  customer: one('customer_id', () => shortCustomer),
  items: planLines.field({ item: one('item_id', () => shortItem) }),
  sales_order: one('sales_order_id', () => only(record(salesOrders), ['id', 'code', 'model_name'])),
})

export type CrmSessionPlan = RecordFrom<typeof planRecord>

/**
 * The function delays the use of `planResource`, which is declared further down and itself needs
 * `faultOfOrder`.
 */
const faultOfOrder = ownsOrder(sessionPlans, (context, id) => planResource.row(context, id, 'update'))

export const planResource = resource(plansPath, planRecord, {
  fields: ['customer_id', 'notes'],
  carriers: carriers.sessions,
  lines: { items: planLines },
  filters: ['customer_id'],
  where: { date_range: (range, context) => during(sessionPlans.created_at, range, context) },
  // Whoever can open a customer can work with his plans.
  scope: (context, purpose) => ofOpenableCustomers(context, sessionPlans.customer_id, purpose),
  // The customer's faults are spread last, so they win if both checks report the same field.
  check: async (context, values, before) => ({
    ...faultOfOrder(values, before),
    ...(await faultOfCustomer(context, values, before)),
  }),
})
