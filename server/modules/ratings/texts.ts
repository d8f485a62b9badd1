/*
 * Holds the messages and field names of the ratings app as pairs, English first and Arabic second.
 */
import arabic from '../../../client/locales/ar/hr.json'
import english from '../../../client/locales/en/hr.json'
import { defineTexts, type Words } from '../../core/texts'

export const texts = defineTexts({
  ends_before: ['The end must be after the start', 'يجب أن يكون تاريخ الانتهاء بعد تاريخ البدء'],
  out_of_hundred: ['{field} must be from 0 to 100', 'يجب أن تكون قيمة حقل {field} من 0 إلى 100'],
  not_open: [
    'This rating round is not open now, so ratings cannot be given or changed',
    'دورة التقييم هذه غير مفتوحة الآن، لذا لا يمكن إضافة التقييمات أو تعديلها',
  ],
  stars_missing: ['Please give every entry 1 to 5 stars', 'يرجى تقييم كل بند بنجمة إلى 5 نجوم'],
})

/**
 * Takes both languages from the client's locale files, so server messages name a field just as the
 * screens do.
 */
const words = (name: keyof typeof english): Words => [english[name], arabic[name]]

export const fieldNames: Record<string, Words> = {
  kra_id: words('kra'),
  skill_id: words('skill'),
  levels: words('skill_levels'),
  progress: ['Weight', 'الوزن النسبي'],
}
