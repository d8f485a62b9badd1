/*
 * Decides in which warehouses the caller may work, and finds the warehouse that a request is
 * about. `worksIn` and `permittedIn` return SQL conditions, so that a query can filter many
 * warehouses at once, while `mustWorkIn` turns the first into a check of a single one. Owners pass
 * these without any membership.
 */
import type { AppKey } from '@contract/apps'
import type { WarehousePermission } from '@contract/stock-transactions'
import { and, desc, eq, sql, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { asking } from '../../core/asking'
import { workingBranch } from '../../core/branch-numbers'
import type { Context } from '../../core/context'
import type { Endpoint } from '../../core/endpoint'
import { asId, type Query } from '../../core/query'
import { notFound, Refusal } from '../../core/refusal'
import { warehouses } from '../stock/tables'
import { warehouseMembers } from './tables'
import { texts } from './texts'

export const base = 'modules/wsm'

/**
 * One of the apps is enough, but both the member and the tenant must have that same one. For an
 * owner neither list is looked at.
 */
export const hasApp = ({ member, tenant }: Context, ...apps: AppKey[]) =>
  member!.is_owner || apps.some(app => member!.apps.includes(app) && tenant.apps.includes(app))

/**
 * `where` narrows the caller's own membership rows, for example to those with a certain
 * permission.
 */
const memberships = ({ member }: Context, where: SQL = sql`true`) =>
  sql`(select warehouse_id from ${warehouseMembers} where member_id = ${member!.id} and ${where})`

/** Warehouses that have the caller as a member, and warehouses without members. */
export const worksIn = (context: Context, warehouse: PgColumn) =>
  context.member!.is_owner
    ? sql`true`
    : sql`(${warehouse} in ${memberships(context)} or ${warehouse} in (
        select id from ${warehouses} where id not in (select warehouse_id from ${warehouseMembers})))`

/**
 * Stricter than `worksIn`: a warehouse without members has no row that could hold a permission, so
 * only owners pass there. `@>` finds the permission as an element of the JSON array, and the cast
 * gives `to_jsonb` a parameter whose type is known.
 */
export const permittedIn = (context: Context, warehouse: PgColumn, permission: WarehousePermission) =>
  context.member!.is_owner
    ? sql`true`
    : sql`${warehouse} in ${memberships(context, sql`permissions @> to_jsonb(${permission}::text)`)}`

export const isWarehouse = async ({ db }: Context, id: number, where: SQL) =>
  (await db.$count(warehouses, and(eq(warehouses.id, id), where))) > 0

/**
 * An id that no warehouse has also ends in 403 for a member, because the count is 0 either way.
 */
export const mustWorkIn = async (context: Context, id: number) => {
  if (!context.member!.is_owner && !(await isWarehouse(context, id, worksIn(context, warehouses.id))))
    throw new Refusal(403, texts.not_a_member)
}

/** The warehouse in the path. */
export const namedWarehouse = async ({ db, params }: Context) => {
  // A value in the path that is no id is looked up as 0, and so ends like an unknown id.
  const [found] = await db
    .select()
    .from(warehouses)
    .where(eq(warehouses.id, asId(params.warehouse_id) ?? 0))
  if (!found) throw notFound()
  return found
}

/** The warehouse to use if the caller names none: one of his own, or else the primary one of his branch. */
export const usualWarehouse = async (context: Context) => {
  const { id, branch_id, is_primary, active } = warehouses
  const inBranch = eq(branch_id, await workingBranch(context))
  // True sorts before false in descending order, so the first criterion outweighs all later ones:
  // a member of warehouse 7 in another branch gets 7, even if 3 is the primary one of the working
  // branch. The lowest id settles ties. Without an active warehouse the result is undefined.
  const found = await context.db
    .select()
    .from(warehouses)
    .where(eq(active, true))
    .orderBy(desc(sql`${id} in ${memberships(context)}`), desc(inBranch), desc(is_primary), id)
    .limit(1)
  return found.at(0)
}

/** Makes a list show the branch that `branchOf` returns, or "all". Without a result it shows the working branch. */
export const inBranch =
  (branchOf: (query: Query) => unknown) =>
  (list: Endpoint): Endpoint => ({
    ...list,
    // A branch that the query names itself wins; `branchOf` is only asked if there is none or it
    // is empty.
    answer: context => list.answer(asking(context, { branch_id: context.query.branch_id || branchOf(context.query) })),
  })
