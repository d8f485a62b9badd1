import { formatDate } from '@/core/format'
import { t } from '@/core/i18n'
import type { HrEmployee } from './store'

/** A stored word by its text, which may have an ending: "none" is no license here and no degree there. */
const named = (key?: string | null, ending = '') => key && t(`hr.${key}${ending}`)

/** What an employee's card tells, each under its message key. */
export const cardLines = (settings: HrEmployee['employee_settings']): [label: string, text?: string | null][] => [
  ['hr.department', settings.department?.name],
  ['shared.birthday', formatDate(settings.birthday)],
  ['hr.educational_qualification', named(settings.educational_qualification, '_degree')],
  ['hr.national_id_type', named(settings.national_id_type)],
  ['hr.marital_status', named(settings.marital_status)],
  ['hr.hire_date', formatDate(settings.hire_date)],
  ['hr.enlistment_status', named(settings.enlistment_status)],
  ['hr.driving_license', named(settings.driving_license, '_license')],
  ['hr.job_title', settings.job_title],
  ['hr.job_level', named(settings.job_level)],
]
