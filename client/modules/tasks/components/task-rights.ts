import { useAuthStore } from '@/core/stores/auth'
import type { BoardTask } from '../store'

/** Whoever is given a task completes it and records his time on it, also without the right to change tasks. */
export const worksOn = ({ members }: Pick<BoardTask, 'members'>) => {
  const { $can, member } = useAuthStore()
  return $can('tm_modify_tasks') || members.some(({ id }) => id === member?.id)
}
