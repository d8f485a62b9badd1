import { linked, one, only, readOnceEach, record, type RecordFrom } from '../../core/record'
import { users } from '../auth/tables'
import { shortUser, userRecord } from '../auth/users'
import { branches, filters } from '../common/tables'
import { memberFilters, members, permissionSets } from './tables'

export const permissionSetRecord = record(permissionSets)

export const memberRecord = record(members, {
  user: one('user_id', () => userRecord),
  name: (_context, _rows, records) => records.map(({ user }): string => user?.name ?? ''),
  branch: one('branch_id', () => record(branches)),
  permission_set: one('permission_set_id', () => permissionSetRecord),
  filters: linked(memberFilters, 'member_id', 'filter_id', () => record(filters)),
})

/** A member as other records name him: without his rights and what is personal. */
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

/** A member as the client gets him. */
export type Member = RecordFrom<typeof memberRecord>

export type PermissionSet = RecordFrom<typeof permissionSetRecord>
