import { remainingVacationDays } from '@contract/attendance'
import { settingOf } from '@/core/stores/settings'
import type { HrAbsence } from './store'

type Leave = Pick<HrAbsence, 'vacation_type' | 'total_days_of_year' | 'total_previous_vacation_days'>

/** What remains of the year's leave of this kind after this one. Undefined for other absences. */
export const remainingDays = ({ vacation_type, total_days_of_year, total_previous_vacation_days }: Leave) =>
  vacation_type
    ? remainingVacationDays(
        settingOf(`human_resources.yearly_${vacation_type}_vacation_days`),
        total_previous_vacation_days,
        total_days_of_year,
      )
    : undefined
