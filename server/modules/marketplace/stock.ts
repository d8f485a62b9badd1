import { and, asc, eq, sql } from 'drizzle-orm'
import { workingBranch } from '../../core/branch-numbers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { stockLevels } from '../stock'
import { warehouses } from '../stock/tables'

/** Without the app of the warehouses nothing is counted. */
export const countsStock = ({ tenant }: Context) => tenant.apps.includes('wsm')

/** The branch of the request, else the main one: a program belongs to none. */
export const shopBranch = (context: Context) => workingBranch({ ...context, member: undefined })

export const shopWarehouse = async ({ db }: Context, branch_id: number | undefined) => {
  if (!branch_id) return
  const { id, active, is_primary } = warehouses
  const [first] = await db
    .select({ id })
    .from(warehouses)
    .where(and(eq(warehouses.branch_id, branch_id), eq(active, true), eq(is_primary, true)))
    .orderBy(asc(id))
    .limit(1)
  return first?.id
}

/** How much of each item lies in the shop's warehouse and is held for nobody. */
export const freeStock = async (context: Context, branch_id: number | undefined, itemIds: number[]) => {
  const warehouse_id = await shopWarehouse(context, branch_id)
  if (!warehouse_id || !itemIds.length) return new Map<number, number>()
  const levels = stockLevels(and(sql`warehouse_id = ${warehouse_id}`, among(sql`item_id`, itemIds)))
  const found = await context.db
    .select({ id: sql<number>`item_id`, free: sql`stock - holding_stock`.mapWith(Number) })
    .from(sql`${levels} levels`)
  return new Map(found.map(({ id, free }) => [id, free]))
}
