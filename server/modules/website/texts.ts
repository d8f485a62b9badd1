/*
 * Holds the website's refusal messages and the names of its form fields, each as a pair with
 * English first and Arabic second.
 */
import { defineTexts } from '../../core/texts'

export const texts = defineTexts({
  below_itself: ['A menu item cannot be placed below itself', 'لا يمكن وضع عنصر القائمة تحت نفسه'],
  ends_style: ['{field} cannot contain "</"', 'لا يمكن أن يحتوي حقل {field} على الرمز ‎"</"'],
})

/**
 * The dotted keys must equal the error keys that readTranslated builds, such as
 * translations.en.title.
 */
export const fieldNames = defineTexts({
  'translations.en.title': ['Page Title (English)', 'عنوان الصفحة (الإنجليزية)'],
  'translations.ar.title': ['Page Title (Arabic)', 'عنوان الصفحة (العربية)'],
  'translations.en.label': ['Name (English)', 'الاسم (الإنجليزية)'],
  'translations.ar.label': ['Name (Arabic)', 'الاسم (العربية)'],
  external_link: ['Link', 'الرابط'],
  page_id: ['Page', 'الصفحة'],
  style: ['Style sheet', 'ورقة الأنماط'],
})
