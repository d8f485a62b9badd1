import { useAuthStore } from '@/core/stores/auth'
import type { BoardTask } from '../store'

/** Members who work on a task may complete it and record their time, even without the right to change tasks. */
export const worksOn = ({ members }: Pick<BoardTask, 'members'>) => {
  const { $can, member } = useAuthStore()
  return $can('tm_modify_tasks') || members.some(({ id }) => id === member?.id)
}

export const isFinished = ({ completed_at, archived }: Pick<BoardTask, 'completed_at' | 'archived'>) =>
  Boolean(completed_at) || archived
