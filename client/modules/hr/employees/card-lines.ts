import { formatDate } from '@/core/format'
import { t } from '@/core/i18n'
import type { HrEmployee } from './store'

/**
 * The text for a stored word. Some need an ending, because "none" means "no license" in one field and "no degree" in
 * another.
 */
const named = (key?: string | null, ending = '') => key && t(`hr.${key}${ending}`)

/** The lines on an employee's card, with their message keys. */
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
