/*
 * Defines two texts for the reports, in English and Arabic; `{count}` marks a number.
 */
import { defineTexts } from '../../../core/texts'

export const texts = defineTexts({
  manual: ['Manual Journal Entries', 'قيود يومية يدوية'],
  too_many_lines: [
    'The statement has more than {count} transactions. Please choose a shorter period',
    'حركات الكشف أكثر من {count}. يرجى اختيار فترة أقصر',
  ],
})
