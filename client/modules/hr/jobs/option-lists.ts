import { careerLevels, educationLevels, jobLocations, jobPeriods, type ApplicationState } from '@contract/jobs'
import { t } from '@/core/i18n'

const labelled = (values: readonly string[], prefix: string) =>
  values.map(value => ({ value, label: t(`${prefix}${value}`) }))

/** Made anew each time, so that they speak the present language. */
export const hrJobOptionLists = {
  periodTypes: () => labelled(jobPeriods, 'hr.'),
  locationTypes: () => labelled(jobLocations, 'hr.'),
  educationLevels: () => labelled(educationLevels, 'hr.job_education_'),
  careerLevels: () => labelled(careerLevels, 'hr.job_level_'),
}

/** "none" is said as "unfit". */
export const stateText = (state: ApplicationState) =>
  t(`hr.job_application_state_${state === 'none' ? 'unfit' : state}`)
