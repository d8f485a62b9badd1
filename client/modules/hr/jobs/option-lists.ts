import { careerLevels, educationLevels, jobLocations, jobPeriods, type ApplicationState } from '@contract/jobs'
import { t } from '@/core/i18n'

const labelled = (values: readonly string[], textOf: (value: string) => string) =>
  values.map(value => ({ value, label: textOf(value) }))

/** Made anew each time, so that they speak the present language. */
export const hrJobOptionLists = {
  periodTypes: () => labelled(jobPeriods, value => t(`hr.${value}`)),
  locationTypes: () => labelled(jobLocations, value => t(`hr.${value}`)),
  educationLevels: () => labelled(educationLevels, value => t(`hr.job_education_${value}`)),
  careerLevels: () => labelled(careerLevels, value => t(`hr.job_level_${value}`)),
}

/** "none" is said as "unfit". */
export const stateText = (state: ApplicationState) =>
  t(`hr.job_application_state_${state === 'none' ? 'unfit' : state}`)
