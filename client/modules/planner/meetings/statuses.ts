import type { Badge } from '@/components/list/columns'
import type { PlannedMeeting } from '../store'

/** The statuses in the order of the list, with their colours. */
export const meetingStatuses: Record<PlannedMeeting['status'], Badge[1]> = {
  pending: 'warning',
  completed: 'success',
  canceled: 'danger',
  rescheduled: 'info',
}
