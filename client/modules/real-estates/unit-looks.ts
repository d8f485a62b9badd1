import type { Availability } from '@contract/real-estates'
import type { Badge } from '@/components/list/columns'
import { t } from '@/core/i18n'
import type { RealEstateItem } from './store'

/** The colour of each status. */
export const statusTones: Record<Availability, NonNullable<Badge[1]>> = {
  available: 'success',
  not_available: 'danger',
  delayed: 'light',
  booked: 'warning',
  delivered: 'primary',
}

/** The project of a unit. A unit without a project belongs to people. */
export const parentName = ({ project }: RealEstateItem) => project?.name ?? t('real_estates.parent_people')
