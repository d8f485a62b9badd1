/*
 * Serves warehouses, their sections and their members with the permissions each member has there.
 * Plain reading and writing is left to three resources, and sections and members are bound to the
 * warehouse named in the path. Adding members and setting permissions have handlers of their own,
 * but setting them still runs through the `memberships` resource, so its check applies.
 */
import { appsWithStock, warehousePermissions, type WarehousePermission } from '@contract/stock-transactions'
import { isTruthy } from '@contract/values'
import { and, eq, sql } from 'drizzle-orm'
import { done } from '../../core/answers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { get, post } from '../../core/endpoint'
import { asIds, asList } from '../../core/query'
import { one, record, type RecordFrom } from '../../core/record'
import { invalid } from '../../core/refusal'
import { resource } from '../../core/resource'
import { raiseCreated } from '../../core/rows'
import { warehouses, warehouseSections } from '../stock/tables'
import { shortMember } from '../team/members'
import { members } from '../team/tables'
import { base, inBranch, namedWarehouse, permittedIn, worksIn } from './access'
import { warehouseRecord } from './record'
import { warehouseMembers } from './tables'

export const warehousesPath = `${base}/warehouses`
const below = `${warehousesPath}/{warehouse_id}`
const managing = 'wsm_modify_warehouses'
/** The members of a warehouse decide who may work there, so only the highest right may change them. */
const staffing = { can: 'superAdmin' } as const

/**
 * Yields no condition for an unknown or missing type, so such a request is not narrowed.
 * `requestable` depends on the caller and keeps the warehouses where they hold `request_items`.
 */
const ofType = (type: unknown, context: Context) => {
  if (type === 'primary' || type === 'branched') return eq(warehouses.is_primary, type === 'primary')
  return type === 'requestable' ? permittedIn(context, warehouses.id, 'request_items') : undefined
}

/** Only pickers send `all`. They offer active warehouses: all of them, or only those where the caller works. */
const onOffer = (all: unknown, context: Context) =>
  and(eq(warehouses.active, true), isTruthy(all) ? undefined : worksIn(context, warehouses.id))

const warehouseResource = resource(warehousesPath, warehouseRecord, {
  app: appsWithStock,
  fields: ['name', 'code', 'area_id', 'is_primary', 'active'],
  search: ['name', 'code'],
  where: { type: ofType, all: onOffer },
  order: [sql`${warehouses.id}`],
  rights: { create: managing, update: managing, delete: managing },
})

/**
 * Only `name` is accepted from the request. The warehouse comes from the path, so a body cannot
 * place a section elsewhere.
 */
const sections = resource(`${below}/sections`, warehouseSections, {
  methods: ['list', 'create', 'delete'],
  fields: ['name'],
  search: ['name'],
  scope: async context => eq(warehouseSections.warehouse_id, (await namedWarehouse(context)).id),
  rights: { create: managing, delete: managing },
  complete: async (context, values) => (values.warehouse_id = (await namedWarehouse(context)).id),
})

const membershipRecord = record(warehouseMembers, { user: one('member_id', () => shortMember) })
export type WsmWarehouseMember = RecordFrom<typeof membershipRecord>

/**
 * Serves only listing and deleting. `permissions` is still a field with a check, because
 * `setPermissions` updates through this resource.
 */
const memberships = resource(`${below}/members`, membershipRecord, {
  methods: ['list', 'delete'],
  rights: { view: staffing.can, delete: staffing.can },
  fields: ['permissions'],
  scope: async context => eq(warehouseMembers.warehouse_id, (await namedWarehouse(context)).id),
  // One unknown key refuses the whole list. A change without permissions counts as an empty list
  // and passes.
  check: (_, { permissions = [] }) =>
    permissions.every(key => warehousePermissions.includes(key)) ? undefined : { permissions: 'wrong' },
})

const addMembers = async (context: Context) => {
  const { db, body } = context
  const { id: warehouse_id } = await namedWarehouse(context)
  // Duplicates must go before the count below: `[3, 3]` would find one member for two ids and be
  // refused as missing.
  const ids = [...new Set(asIds(body.member_ids))]
  if (!ids.length) throw invalid({ member_ids: 'required' })
  if ((await db.$count(members, among(members.id, ids))) < ids.length) throw invalid({ member_ids: 'missing_record' })
  // Someone who is already a member is skipped and keeps their permissions. `returning` yields
  // only the new rows, so events and the answer leave such members out, and the answer can be an
  // empty list.
  const added = await db
    .insert(warehouseMembers)
    .values(ids.map(member_id => ({ warehouse_id, member_id })))
    .onConflictDoNothing()
    .returning()
  await raiseCreated(context, membershipRecord, added)
  return done(context, 'created', await membershipRecord.complete(context, added))
}

const asRows = ({ permissions }: { permissions: WarehousePermission[] }) =>
  permissions.map(permission => ({ permission }))

const permissionsOf = async (context: Context) => ({ data: asRows(await memberships.row(context, context.params.id)) })

const setPermissions = async (context: Context) => {
  // The list sent replaces the stored one, so a permission that is left out is withdrawn.
  const permissions = [...new Set(asList(context.body.permissions))]
  return done(context, 'updated', asRows(await memberships.update(context, context.params.id, { permissions })))
}

/**
 * A branch named in the query wins over `all`; without either, the choice is left to `inBranch`.
 */
const listedIn = inBranch(query => query.filter_branch_id || (isTruthy(query.all) && 'all'))

export default [
  // Orders name their warehouse, and members of any app can open some.
  ...warehouseResource.served({ list: list => listedIn({ ...list, app: ['common', ...appsWithStock] }) }),
  ...sections,
  ...memberships,
  post(`${below}/members`, addMembers, staffing),
  get(`${below}/members/{id}/permissions`, permissionsOf, staffing),
  post(`${below}/members/{id}/permissions`, setPermissions, staffing),
]
