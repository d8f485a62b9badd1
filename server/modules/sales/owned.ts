import { eq } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { kindOf } from '../../core/columns'
import type { Context } from '../../core/context'
import { onRecordEvent } from '../../core/events'
import { recordsNamed, type Embedded } from '../../core/record'
import { invalid, Refusal, type FieldErrors } from '../../core/refusal'
import { salesOrders, type OrderRow } from './tables'
import { texts } from './texts'

interface Owner {
  id: number
  customer_id: number | null
  sales_order_id: number | null
}

/** What papers of an order say about the record whose own it is. */
export interface Saleable {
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

/** A record has one order, of its own customer. */
export const refuseOrder = (
  owner: Pick<Owner, 'customer_id' | 'sales_order_id'>,
  order: Pick<OrderRow, 'customer_id'>,
) => {
  if (owner.sales_order_id) throw new Refusal(409, texts.has_order)
  if (owner.customer_id !== order.customer_id) throw new Refusal(409, texts.order_of_another)
}

/**
 * An order that is made for one of these records is its own from the moment it is stored, whether or not the record's
 * form is saved afterwards. A record has one order, and both keep their customer as long; deleting the order frees it. So no
 * form writes `sales_order_id`. `held` finds the record for whoever makes the order, and holds it; what is answered
 * belongs into the record's `check`.
 */
export const ownsOrder = (
  table: PgTable & Record<keyof Owner, PgColumn>,
  held: (context: Context, id: number) => Promise<Owner>,
) => {
  onRecordEvent(async (context, { name, table: changed, record: order, changes }) => {
    if (changed !== salesOrders || order.saleable_type !== kindOf(table)) return
    if (name === 'updated' && changes.customer_id) {
      const [owner] = await context.db.select({ id: table.id }).from(table).where(eq(table.sales_order_id, order.id))
      if (owner) throw invalid({ customer_id: texts.order_of_another })
    }
    if (name !== 'created') return
    const owner = await held(context, order.saleable_id)
    refuseOrder(owner, order as OrderRow)
    await context.db.update(table).set({ sales_order_id: order.id }).where(eq(table.id, owner.id))
  })
  return ({ customer_id }: Partial<Owner>, before?: Owner): FieldErrors =>
    before?.sales_order_id && customer_id !== undefined && customer_id !== before.customer_id
      ? { customer_id: texts.order_of_another }
      : {}
}
