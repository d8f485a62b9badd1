/*
 * Defines how members are read, in three degrees of detail. `memberRecord` holds everything,
 * `colleagueRecord` decides by the caller's rights for each request what to fill in, and
 * `shortMember` is a fixed small selection for use inside other records. The first two share their
 * field readers, so a change to `person`, `permission_set` or `versions` reaches both.
 */
import type { PermissionKey } from '@contract/apps'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { idsOf, linked, one, only, readOnceEach, record, versionOf, type RecordFrom } from '../../core/record'
import { toldTo } from '../../core/told'
import { users } from '../auth/tables'
import { shortUser, userRecord } from '../auth/users'
import { branches, filters } from '../common/tables'
import { memberFilters, members, permissionSets } from './tables'

export const permissionSetRecord = record(permissionSets)

const person = {
  user: one('user_id', () => userRecord),
  // Takes the name from the `user` that was already read for the same record, so `user` has to be
  // resolved before it. A member without a readable user gets an empty name.
  name: (_context: Context, _rows: unknown[], records: { user?: { name: string } | null }[]) =>
    records.map(({ user }) => user?.name ?? ''),
  branch: one('branch_id', () => record(branches)),
}
const permission_set = one('permission_set_id', () => permissionSetRecord)
const memberFiltersOf = linked(memberFilters, 'member_id', 'filter_id', () => record(filters))

/**
 * Changes with everything that decides what a member may do and see. So saving an outdated form cannot give him back
 * what somebody else has taken away.
 */
const versions = async ({ db }: Context, rows: (typeof members.$inferSelect)[]): Promise<(string | undefined)[]> => {
  // One query reads the ties of all rows. The order by filter matters: the ids go into the
  // version, and the same filters in another order could look like a change.
  const ties = await db
    .select()
    .from(memberFilters)
    .where(among(memberFilters.member_id, idsOf(rows)))
    .orderBy(memberFilters.filter_id)
  return rows.map(({ id, activated, apps, permissions, permission_set_id, branch_id }) => {
    // Ties of other members came with the same query, so they are sorted out here for each row.
    const filterIds = ties.filter(({ member_id }) => member_id === id).map(({ filter_id }) => filter_id)
    return versionOf(activated, apps, permissions, permission_set_id, branch_id, filterIds)
  })
}

export const memberRecord = record(members, {
  ...person,
  permission_set,
  filters: memberFiltersOf,
  version: versions,
})

export const looksAfterMembers: PermissionKey[] = [
  'team_view_other_members',
  'team_create_members',
  'team_create_other_members',
  'team_update_other_members',
  'team_delete_other_members',
]

const shortUserOf = one('user_id', () => shortUser)

/** Everybody can see his colleagues, but only those who manage members can see their rights and personal data. */
export const colleagueRecord = record(members, {
  ...person,
  // The cast gives both readers one type, although `shortUser` may carry fewer fields. Code that
  // uses a colleague's `user` cannot rely on the type alone for personal data.
  user: (context, rows) =>
    (context.can(...looksAfterMembers) ? person.user : (shortUserOf as typeof person.user))(context, rows),
  ...toldTo(members, ['apps', 'permissions', 'permission_set_id', 'invite_email'], ...looksAfterMembers),
  // Readers answer with one entry per row, so a caller without these rights gets as many nulls as
  // there are rows, not an empty list.
  permission_set: (context, rows) =>
    context.can(...looksAfterMembers) ? permission_set(context, rows) : rows.map(() => null),
  // Here the substitute is an empty list for each row, which looks the same as a member without
  // filters.
  filters: (context, rows) => (context.can(...looksAfterMembers) ? memberFiltersOf(context, rows) : rows.map(() => [])),
  version: async (context, rows) =>
    context.can(...looksAfterMembers) ? versions(context, rows) : rows.map(() => undefined),
})

/** A member inside other records, without his rights and personal data. */
export const shortMember = readOnceEach(
  only(
    record(members, {
      user: one('user_id', () => shortUser),
      name: (_context, _rows, records) => records.map(({ user }): string => user?.name ?? ''),
    }),
    ['id', 'model_name', 'user_id', 'user', 'name', 'title', 'branch_id', 'is_owner', 'activated', 'deleted_at'],
  ),
  users,
)

export type ShortMember = RecordFrom<typeof shortMember>

/** A member as the client receives him. */
export type Member = RecordFrom<typeof memberRecord>

export type PermissionSet = RecordFrom<typeof permissionSetRecord>
