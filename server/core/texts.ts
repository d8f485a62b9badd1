import arabic from '../../client/locales/ar/shared.json'
import english from '../../client/locales/en/shared.json'

export type Locale = 'en' | 'ar'

/** What the server itself says; labels of fields come from the client's own tables. */
const texts = {
  created: ['Created successfully', 'تم الإنشاء بنجاح'],
  updated: ['Saved successfully', 'تم الحفظ بنجاح'],
  deleted: ['Deleted successfully', 'تم الحذف بنجاح'],
  invalid: ['Please check the marked fields', 'يرجى مراجعة الحقول التالية'],
  not_json: ['The request could not be read', 'تعذرت قراءة الطلب'],
  not_found: ['This record does not exist', 'هذا السجل غير موجود'],
  forbidden: ['You do not have the permission to do this', 'ليس لديك صلاحية للقيام بهذا الإجراء'],
  unauthenticated: ['Please log in to continue', 'يرجى تسجيل الدخول للمتابعة'],
  tenant_not_found: ['This company account does not exist', 'حساب الشركة هذا غير موجود'],
  failed: ['Something went wrong. Please try again', 'حدث خطأ ما. يرجى المحاولة مرة أخرى'],
  maintenance: ['The system is under maintenance', 'النظام تحت الصيانة'],
  in_use: ['This record is in use and cannot be deleted', 'هذا السجل مستخدم ولا يمكن حذفه'],
  too_large: ['This file is too large', 'حجم الملف كبير جدًا'],
  required: ['{field} is required', 'حقل {field} مطلوب'],
  wrong: ['{field} is not valid', 'قيمة حقل {field} غير صحيحة'],
  missing_record: ['{field}: the chosen record does not exist', '{field}: السجل المختار غير موجود'],
  taken: ['{field} is already in use', '{field} مستخدم بالفعل'],
} as const satisfies Record<string, readonly [en: string, ar: string]>

export type ServerText = keyof typeof texts

const labels = { en: english as Record<string, string>, ar: arabic as Record<string, string> }

/** The name of a field as people read it. */
export const fieldLabel = (locale: Locale, field: string) =>
  labels[locale][field] ?? labels[locale][field.replace(/_ids?$/, '')] ?? field.replaceAll('_', ' ')

export const say = (locale: Locale, key: ServerText, field?: string): string =>
  texts[key][locale === 'ar' ? 1 : 0].replace('{field}', () => (field ? fieldLabel(locale, field) : ''))
