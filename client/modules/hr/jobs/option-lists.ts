import { careerLevels, educationLevels, jobLocations, jobPeriods, type ApplicationState } from '@contract/jobs'
import { t } from '@/core/i18n'

const labelled = (values: readonly string[], textOf: (value: string) => string) =>
  values.map(value => ({ value, label: textOf(value) }))

/** Created each time, so that the texts are in the current language. */
export const hrJobOptionLists = {
  periodTypes: () => labelled(jobPeriods, value => t(`hr.${value}`)),
  locationTypes: () => labelled(jobLocations, value => t(`hr.${value}`)),
  educationLevels: () => labelled(educationLevels, value => t(`hr.job_education_${value}`)),
  careerLevels: () => labelled(careerLevels, value => t(`hr.job_level_${value}`)),
}

/** "none" is shown as "unfit". */
export const stateText = (state: ApplicationState) =>
  t(`hr.job_application_state_${state === 'none' ? 'unfit' : state}`)
