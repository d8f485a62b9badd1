import { modelClass } from '@contract/models'
import { eq, inArray } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { onRecordEvent } from '../../core/events'
import { linesOf } from '../../core/lines'
import { one, only, record, type RecordFrom } from '../../core/record'
import { Refusal, type FieldErrors } from '../../core/refusal'
import { during, resource } from '../../core/resource'
import { faultOfCustomer, openableCustomers } from '../customers/access'
import { shortCustomer } from '../customers/record'
import { customers } from '../customers/tables'
import { shortItem } from '../items/record'
import { visibleOrder } from '../sales/orders'
import { salesOrders } from '../sales/tables'
import { planItems, sessionPlans } from './tables'
import { texts } from './texts'

export const plansPath = 'modules/crm/sessions/plans'

type PlanRow = typeof sessionPlans.$inferSelect

export const notNegative = (_context: Context, { consumption }: { consumption: number }): FieldErrors | void =>
  consumption < 0 ? { consumption: 'wrong' } : undefined

export const planLines = linesOf(planItems, 'plan_id', { fields: ['item_id', 'consumption'], check: notNegative })

const planRecord = record(sessionPlans, {
  customer: one('customer_id', () => shortCustomer),
  items: planLines.field({ item: one('item_id', () => shortItem) }),
  sales_order: one('sales_order_id', () => only(record(salesOrders), ['id', 'code', 'model_name'])),
})

export type CrmSessionPlan = RecordFrom<typeof planRecord>

/** Whoever may open a customer works with his plans. */
const ofOpenableCustomers = (context: Context) => {
  const openable = openableCustomers(context)
  return (
    openable &&
    inArray(sessionPlans.customer_id, context.db.select({ id: customers.id }).from(customers).where(openable))
  )
}

const faultOfOrder = async (
  context: Context,
  values: Partial<PlanRow>,
  before?: PlanRow,
): Promise<FieldErrors | undefined> => {
  const { customer_id, sales_order_id } = { ...before, ...values }
  const [newCustomer, newOrder] = [customer_id !== before?.customer_id, sales_order_id !== before?.sales_order_id]
  if (!sales_order_id || !(newCustomer || newOrder)) return
  if (!newOrder || (await visibleOrder(context, sales_order_id)).customer_id !== customer_id)
    return { customer_id: texts.other_customer }
}

export const planResource = resource(plansPath, planRecord, {
  fields: ['customer_id', 'sales_order_id', 'notes'],
  lines: { items: planLines },
  filters: ['customer_id'],
  where: { date_range: (range, context) => during(sessionPlans.created_at, range, context) },
  scope: ofOpenableCustomers,
  check: async (context, values, before) => ({
    ...(await faultOfOrder(context, values, before)),
    ...(await faultOfCustomer(context, values, before)),
  }),
})

// An order is its plan's from the moment it is stored, whether or not the plan's form is saved afterwards.
onRecordEvent(async (context, { name, table, record: order }) => {
  if (name !== 'created' || table !== salesOrders || order.saleable_type !== modelClass.crmSessionPlan) return
  const plan = await planResource.row(context, order.saleable_id, 'update')
  if (plan.sales_order_id) throw new Refusal(409, texts.ordered)
  if (plan.customer_id !== order.customer_id) throw new Refusal(409, texts.other_customer)
  await context.db.update(sessionPlans).set({ sales_order_id: order.id }).where(eq(sessionPlans.id, plan.id))
})
