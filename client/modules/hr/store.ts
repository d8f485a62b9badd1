import { joinedStore } from '@/core/store'
import { attendancePart } from './attendance/store'
import { custodiesPart } from './custodies/store'
import { employeesPart } from './employees/store'
import { recruitmentPart } from './jobs/store'
import { ordersPart } from './orders/store'
import { organizationPart } from './organization/store'
import { salariesPart } from './salaries/store'

/** Each part of the app describes its collections in its own folder. */
// prettier-ignore
export const useHrStore = joinedStore('hr-main', 'modules/human-resources', [
  employeesPart,
  organizationPart,
  salariesPart,
  ordersPart,
  custodiesPart,
  attendancePart,
  recruitmentPart,
])
