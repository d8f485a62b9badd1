/*
 * Holds the messages and field names of recruitment in English and Arabic. Most field names are
 * read from the locales of the client, so that an error calls a field what the form calls it.
 */
import arabic from '../../../client/locales/ar/hr.json'
import english from '../../../client/locales/en/hr.json'
import { defineTexts, type Words } from '../../core/texts'

export const texts = defineTexts({
  salary_backwards: [
    'The salary range must start at 1 or more and end at least 1 higher',
    'يجب أن يبدأ نطاق الراتب من 1 على الأقل، وأن تزيد نهايته عن بدايته بمقدار 1 على الأقل',
  ],
  experience_backwards: [
    'The experience range must not end below its start',
    'يجب ألا تقل نهاية نطاق الخبرة عن بدايته',
  ],
  job_closed: [
    'This job is closed and no longer takes applications',
    'تم إغلاق هذه الوظيفة، ولم تعد تستقبل طلبات توظيف',
  ],
  phone_or_email: ['Please enter a phone number or an email address', 'يرجى إدخال رقم هاتف أو بريد إلكتروني'],
})

/**
 * English comes first, as in every pair here. The type admits just keys of the English locale.
 */
const words = (name: keyof typeof english): Words => [english[name], arabic[name]]

/**
 * The keys are field names as callers send them. `current_job_id` differs from its key in the
 * locales, `current_job`, and is therefore listed on its own.
 */
export const fieldNames: Record<string, Words> = {
  ...Object.fromEntries(
    (['salary_start', 'salary_end', 'exp_from', 'exp_to', 'period_type', 'location_type'] as const).map(name => [
      name,
      words(name),
    ]),
  ),
  current_job_id: words('current_job'),
  education_level: ['Education', 'المؤهل الدراسي'],
}
