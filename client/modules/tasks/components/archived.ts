/*
 * A warning badge for archived records, a success badge for others.
 */
import type { Badge } from '@/components/list/columns'

export const activityBadge = ({ archived }: { archived: boolean }): Badge =>
  archived ? ['shared.archived', 'warning'] : ['shared.active', 'success']
