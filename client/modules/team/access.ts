import { useAuthStore } from '@/core/stores/auth'
import type { Member } from './store'

/** Whether the user may save the form of this member. Only the owner may save his own. */
export const mayUpdateMember = ({ deleted_at, is_owner }: Pick<Member, 'deleted_at' | 'is_owner'>) => {
  const { isOwner, $can } = useAuthStore()
  return !deleted_at && (!is_owner || isOwner) && $can('team_update_other_members')
}
