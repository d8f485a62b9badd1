import { recordFilter } from '@/components/filter/catalogue'
import { optionsOf } from '@/components/form/fields'
import type { Badge } from '@/components/list/columns'
import { companyTime } from '@/core/company-time'
import { formatDateTime } from '@/core/format'
import { isolated, t } from '@/core/i18n'
import { useLmsMembersStore } from './store'

export const weekDays = Array.from({ length: 7 }, (_, day) => day)
export const weekDayName = (day: number) => t(`shared.week_day_${day}`)

export const visibilityBadge = (visibility: 'public' | 'private'): Badge => [
  `shared.${visibility}`,
  visibility === 'private' ? 'warning' : 'info',
]

/**
 * All sessions of a schedule have the name of their group, so the time distinguishes them. It comes first, since a narrow
 * field cuts off the end.
 */
export const sessionName = ({ name, starts_at }: { name: string; starts_at: string }) =>
  `${isolated(formatDateTime(companyTime(starts_at)))}${t('shared.comma')} ${isolated(name)}`

export const costTypes = optionsOf({ hours: 'lms.cost_type_hours', sessions: 'lms.cost_type_sessions' })

/**
 * For sessions this means the lecturer. The usual filter with the same name means the member who has entered a record.
 */
export const lecturerFilter = () => recordFilter('member_id', 'lms.lecturer', useLmsMembersStore().fetchLecturers)
