import { and, asc, eq } from 'drizzle-orm'
import { workingBranch } from '../../core/branch-numbers'
import type { Context } from '../../core/context'
import { freeStockIn } from '../stock'
import { warehouses } from '../stock/tables'

/** Without the warehouses app, stock is not counted. */
export const countsStock = ({ tenant }: Context) => tenant.apps.includes('wsm')

/** The requested branch, or else the main one, because a program belongs to no branch. */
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

/** For each item, how much is in the shop's warehouse and not reserved for anybody. */
export const freeStock = async (context: Context, branch_id: number | undefined, itemIds: number[]) => {
  const warehouse_id = await shopWarehouse(context, branch_id)
  return warehouse_id ? freeStockIn(context, warehouse_id, itemIds) : new Map<number, number>()
}
