import { useAuthStore } from '@/core/stores/auth'
import type { Member } from './store'

/** Whether the form of this member can be saved: that of the owner is his own. */
export const mayUpdateMember = ({ deleted_at, is_owner }: Pick<Member, 'deleted_at' | 'is_owner'>) => {
  const { isOwner, $can } = useAuthStore()
  return !deleted_at && (!is_owner || isOwner) && $can('team_update_other_members')
}
