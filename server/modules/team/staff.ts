import { and, eq, inArray, isNotNull, isNull, ne, not, or, sql, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import type { PermissionKey } from '@contract/apps'
import { isTruthy } from '@contract/values'
import type { Context } from '../../core/context'
import type { Endpoint } from '../../core/endpoint'
import { asId, asIds, asList, asWords } from '../../core/query'
import { tie } from '../../core/record'
import { forbidden } from '../../core/refusal'
import { differ, equals, matches, resource, type ResourceOptions } from '../../core/resource'
import { portal } from '../auth/portal'
import { endSessions } from '../auth/sessions'
import { sessions, users } from '../auth/tables'
import { activeMembers, led } from './access'
import { inviteMember } from './invitations'
import { colleagueRecord, looksAfterMembers, memberRecord } from './members'
import { checkAllRightsHeld, checkNotAbove, checkRightsChange, readRights, rightsOf } from './rights'
import { memberFilters, members, permissionSets, teamMembers } from './tables'

const path = 'modules/team/members'
type Row = typeof members.$inferSelect

const ofAccount = ({ db }: Context, columns: PgColumn[], text: string) =>
  inArray(members.user_id, db.select({ id: users.id }).from(users).where(matches(columns, text)))

/**
 * Each word may be found in another column: "Mona Sales" finds the saleswoman. Addresses are found only by those who see
 * them.
 */
export const searchMembers = (text: unknown, context: Context) => {
  const columns = [users.first_name, users.last_name, ...(context.can(...looksAfterMembers) ? [users.email] : [])]
  return and(...asWords(text).map(word => or(matches([members.title], word), ofAccount(context, columns, word))))
}

/** A filter by personal data, which only those who manage members see. */
const byAccount = (column: PgColumn, asStored: (text: string) => string) => (text: unknown, context: Context) => {
  if (!text) return undefined
  if (!context.can(...looksAfterMembers)) throw forbidden()
  return ofAccount(context, [column], asStored(String(text)))
}

/** A member's apps or rights as they apply: those of his permission set, if he has one. The owner has all. */
const effective = (column: 'apps' | 'permissions') =>
  sql`coalesce((select ${permissionSets[column]} from ${permissionSets} where ${permissionSets.id} = ${members.permission_set_id}), ${members[column]})`

export const withOneApp = (value: unknown) => {
  const apps = asList(value).map(String)
  if (!apps.length) return undefined
  return or(
    members.is_owner,
    sql`exists (select 1 from jsonb_array_elements_text(${effective('apps')}) app where app in ${apps})`,
  )
}
export const withOneRight = (value: unknown) => {
  const keys = asList(value).map(String)
  if (!keys.length) return undefined
  return or(
    members.is_owner,
    sql`exists (select 1 from jsonb_each(${effective('permissions')}) app, jsonb_array_elements_text(app.value) right_key
      where right_key in ${keys})`,
  )
}

/**
 * What a member can be linked to. Pickers use it to offer only members with such a link, or without one. Other apps add
 * theirs by `defineMemberRelation`.
 */
const memberRelations: Record<string, SQL | undefined> = {
  branch: isNotNull(members.branch_id),
  permission_set: isNotNull(members.permission_set_id),
  teams: sql`${members.id} in (select member_id from ${teamMembers})`,
  filters: sql`${members.id} in (select member_id from ${memberFilters})`,
}
export const defineMemberRelation = (name: string, tied: SQL) => void (memberRelations[name] = tied)

const related = (names: unknown) =>
  [...new Set(asList(names).map(String))].map(name =>
    Object.hasOwn(memberRelations, name) ? memberRelations[name] : sql`false`,
  )

/** Pickers may search for colleagues with these rights. Only those who manage members may search by other rights. */
const pickedBy: unknown[] = ['pos_access_dms'] satisfies PermissionKey[]

const where: ResourceOptions<typeof members>['where'] = {
  search: searchMembers,
  email: byAccount(users.email, text => text),
  phone_number: byAccount(users.phone_number, text => text.replace(/[\s()-]/g, '')),
  only_leading: (wanted, { member }) =>
    isTruthy(wanted) && !member!.is_owner ? sql`${members.id} in ${led(member!.id)}` : undefined,
  self_select: (wanted, { member }) => (isTruthy(wanted) ? undefined : ne(members.id, member!.id)),
  feature_keys: withOneApp,
  app_keys: withOneApp,
  permissions: (keys, { can }) => {
    if (!can(...looksAfterMembers) && asList(keys).some(key => !pickedBy.includes(key))) throw forbidden()
    return withOneRight(keys)
  },
  /** Members without a branch work in all branches. */
  branch: branch => (branch ? or(isNull(members.branch_id), equals(members.branch_id, branch)) : undefined),
  /** Finds only members of the caller's teams, unless the value is "any". */
  team_order: (order, { member }) =>
    order && order !== 'any'
      ? sql`${members.id} in (select member_id from ${teamMembers} where team_id in
          (select team_id from ${teamMembers} where member_id = ${member!.id}))`
      : undefined,
  relations: names => and(...related(names)),
  no_relations: names => and(...related(names).map(tied => sql`not (${tied})`)),
}

const complete: ResourceOptions<typeof members>['complete'] = ({ body }, values, before) => {
  readRights(values)
  // If a member has a permission set, rights of his own are not stored. Otherwise they would apply again when the set
  // is deleted, although nobody has given them.
  if ({ ...before, ...values }.permission_set_id) Object.assign(values, { apps: [], permissions: {} })
  if (isTruthy(body.skip_invite) && !before?.accepted_invite_at) values.accepted_invite_at = new Date()
}

const check: ResourceOptions<typeof members>['check'] = async (context, values, given) => {
  const before = given as Row | undefined
  if (before?.is_owner && (!context.member!.is_owner || values.activated === false)) throw forbidden()
  if (before && values.user_id && values.user_id !== before.user_id) return { user_id: 'wrong' }
  if (!before && (await portal().customerOf(context, values.user_id!))) return { user_id: 'taken' }

  const after = { ...before, ...values } as Row
  if (before && differ(values, before, 'activated', 'apps', 'permissions', 'permission_set_id', 'branch_id'))
    await checkNotAbove(context, before)
  checkRightsChange(context, before && (await rightsOf(context, before)), await rightsOf(context, after))
  if (before && !before.activated && after.activated) await checkAllRightsHeld(context, after)
}

const options: ResourceOptions<typeof members> = {
  fields: ['user_id', 'title', 'branch_id', 'permission_set_id', 'apps', 'permissions', 'activated'],
  // Filters also find members who have left, because their records still exist.
  scope: ({ query }, purpose) =>
    purpose === 'view' && isTruthy(query.with_former) ? undefined : isNull(members.deleted_at),
  where,
  rights: {
    create: ['team_create_other_members', 'team_create_members'],
    update: 'team_update_other_members',
    delete: 'team_delete_other_members',
  },
  complete,
  check,
  saved: async (context, row, body) => {
    await inviteMember(context, row as Row)
    if (!row.activated) await endSessions(context, row.user_id)
    if (body.filter_ids === undefined) return
    const changes = await tie(context, memberFilters, { member_id: row.id }, 'filter_id', asIds(body.filter_ids))
    // If a member could remove his own data filters, they would not limit him.
    if (changes.filter_ids && row.id === context.member!.id && !row.is_owner) throw forbidden()
    if (changes.filter_ids) await checkNotAbove(context, row as Row)
    return changes
  },
  /** The member's records stay, with his name. */
  remove: async (context, member) => {
    const { db } = context
    const { id, user_id, is_owner } = member as Row
    if (is_owner) throw forbidden()
    await checkNotAbove(context, member as Row)
    await db.update(members).set({ deleted_at: new Date() }).where(eq(members.id, id))
    await endSessions(context, user_id)
  },
}

/** Only for data from before 2026-12-31: whoever was disabled stayed logged in. */
export const endOlderSessions = ({ db }: Context) => {
  const disabled = db.select({ id: members.user_id }).from(members).where(not(activeMembers!))
  const inactive = db.select({ id: users.id }).from(users).where(eq(users.active, false))
  return db.delete(sessions).where(or(inArray(sessions.user_id, disabled), inArray(sessions.user_id, inactive)))
}

const { update, updateField } = resource(path, memberRecord, { ...options, methods: ['update'] }).endpoints

/** Somebody who comes back gets his old member record again, with his work but without his earlier rights. */
const takingBack = (create: Endpoint): Endpoint => ({
  ...create,
  answer: async context => {
    const { db, body, params } = context
    const [former] = await db
      .select()
      .from(members)
      .where(and(eq(members.user_id, asId(body.user_id) ?? 0), isNotNull(members.deleted_at)))
      .for('update')
    if (!former) return create.answer(context)
    await checkAllRightsHeld(context, former)
    await db
      .update(members)
      .set({
        deleted_at: null,
        accepted_invite_at: null,
        invite_email: null,
        activated: true,
        title: null,
        branch_id: null,
        permission_set_id: null,
        apps: [],
        permissions: {},
      })
      .where(eq(members.id, former.id))
    for (const ties of [teamMembers, memberFilters]) await db.delete(ties).where(eq(ties.member_id, former.id))
    return update.answer({ ...context, params: { ...params, id: String(former.id) } })
  },
})

const entering = resource(path, memberRecord, { ...options, methods: ['create'] })

/** Makes a user a member, or takes him back. */
export const enterMember = (context: Context, body: { user_id: number; title: string }) =>
  takingBack(entering.endpoints.create).answer({ ...context, body, params: {} })

export default [
  ...resource(path, colleagueRecord, { ...options, methods: ['list', 'get', 'delete'], everyBranch: true }),
  ...entering.served({ create: takingBack }),
  update,
  updateField,
]
