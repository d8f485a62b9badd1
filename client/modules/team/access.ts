import { useAuthStore } from '@/core/stores/auth'
import type { Member } from './store'

/** Whether the user may save the form of this member. Only the owner may save his own. */
export const mayUpdateMember = ({ deleted_at, is_owner }: Pick<Member, 'deleted_at' | 'is_owner'>) => {
  const { isOwner, $can } = useAuthStore()
  return !deleted_at && (!is_owner || isOwner) && $can('team_update_other_members')
}

/** Whether this member has apps or rights that the user lacks. Then the user can neither block nor delete him. */
export const isAbove = (member: Pick<Member, 'apps' | 'permissions' | 'permission_set'>) => {
  const { $can, $worksIn } = useAuthStore()
  const { apps, permissions } = member.permission_set ?? member
  return !apps.every(app => $worksIn(app)) || !Object.values(permissions).every(keys => keys.every(key => $can(key)))
}
