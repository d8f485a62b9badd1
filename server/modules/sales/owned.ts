import { eq } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { kindOf } from '../../core/columns'
import type { Context } from '../../core/context'
import { onEventOf } from '../../core/events'
import { recordsNamed, type Embedded } from '../../core/record'
import { invalid, Refusal, type FieldErrors } from '../../core/refusal'
import { salesOrders, type OrderRow } from './tables'
import { texts } from './texts'

interface Owner {
  id: number
  customer_id: number | null
  sales_order_id: number | null
}

/** How documents of an order describe the record to which it belongs. */
interface Saleable {
  id: number
  client_received_at: Date | null
}

const printed = new Map<string, Embedded<any, Saleable>>()

export const printsOwner = <T extends PgTable>(type: Embedded<T, Saleable>) =>
  void printed.set(kindOf(type.table), type)

export const saleable = async (context: Context, orders: Pick<OrderRow, 'saleable_type' | 'saleable_id'>[]) => {
  const found = new Map<string, Map<number, Saleable>>()
  for (const [kind, type] of printed) {
    const ids = orders.flatMap(order => (order.saleable_type === kind && order.saleable_id) || [])
    found.set(kind, await recordsNamed(context, type, ids))
  }
  return orders.map(order => found.get(order.saleable_type ?? '')?.get(order.saleable_id!) ?? null)
}

/** A record can have only one order, and it must have the same customer. */
export const refuseOrder = (
  owner: Pick<Owner, 'customer_id' | 'sales_order_id'>,
  order: Pick<OrderRow, 'customer_id'>,
) => {
  if (owner.sales_order_id) throw new Refusal(409, texts.has_order)
  if (owner.customer_id !== order.customer_id) throw new Refusal(409, texts.order_of_another)
}

/**
 * An order that is created for one of these records belongs to it as soon as the order is stored, even if the record's
 * form is never saved. A record has one order, and while it has one, neither can change its customer. Deleting the
 * order releases the record. So no form may write `sales_order_id`. `held` finds and locks the record for the new
 * order. Use the returned function in the record's `check`.
 */
export const ownsOrder = (
  table: PgTable & Record<keyof Owner, PgColumn>,
  held: (context: Context, id: number) => Promise<Owner>,
) => {
  onEventOf(salesOrders, async (context, { name, record: order, changes }) => {
    if (order.saleable_type !== kindOf(table)) return
    if (name === 'updated' && changes.customer_id) {
      const [owner] = await context.db.select({ id: table.id }).from(table).where(eq(table.sales_order_id, order.id))
      if (owner) throw invalid({ customer_id: texts.order_of_another })
    }
    if (name !== 'created') return
    const owner = await held(context, order.saleable_id!)
    refuseOrder(owner, order)
    await context.db.update(table).set({ sales_order_id: order.id }).where(eq(table.id, owner.id))
  })
  return ({ customer_id }: Partial<Owner>, before?: Owner): FieldErrors =>
    before?.sales_order_id && customer_id !== undefined && customer_id !== before.customer_id
      ? { customer_id: texts.order_of_another }
      : {}
}
