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
  rights_not_held: [
    'You can only give or take away apps and permissions that you have yourself',
    'يمكنك فقط منح أو سحب التطبيقات والصلاحيات التي تملكها أنت',
  ],
  unauthenticated: ['Please log in to continue', 'يرجى تسجيل الدخول للمتابعة'],
  tenant_not_found: ['This company account does not exist', 'حساب الشركة هذا غير موجود'],
  failed: ['Something went wrong. Please try again', 'حدث خطأ ما. يرجى المحاولة مرة أخرى'],
  login_failed: ['The email address or the password is not right', 'البريد الإلكتروني أو كلمة المرور غير صحيحة'],
  too_many_attempts: [
    'Too many attempts. Please wait 15 minutes and try again',
    'محاولات كثيرة جدًا. يرجى الانتظار 15 دقيقة ثم المحاولة مرة أخرى',
  ],
  account_inactive: ['This account is not active', 'هذا الحساب غير مفعل'],
  address_refused: [
    'Your company does not allow access from this network address',
    'لا تسمح شركتك بالدخول من عنوان الشبكة هذا',
  ],
  captcha_wrong: ['Please confirm again that you are not a robot', 'يرجى التأكيد مرة أخرى أنك لست روبوتًا'],
  code_wrong: [
    'This code is not right or no longer valid. You can log in again for a new one',
    'هذا الرمز غير صحيح أو انتهت صلاحيته. يمكنك تسجيل الدخول مرة أخرى للحصول على رمز جديد',
  ],
  link_expired: [
    'This link is no longer valid. Please ask for a new one',
    'هذا الرابط لم يعد صالحًا. يرجى طلب رابط جديد',
  ],
  maintenance: ['The system is under maintenance', 'النظام تحت الصيانة'],
  has_login: ['This customer can already log in', 'هذا العميل لديه حساب دخول بالفعل'],
  in_use: ['This record is in use and cannot be deleted', 'هذا السجل مستخدم ولا يمكن حذفه'],
  too_large: ['This file is too large', 'حجم الملف كبير جدًا'],
  not_spreadsheet: ['This file is not an .xlsx spreadsheet', 'هذا الملف ليس جدول بيانات بصيغة ‎.xlsx'],
  sheet_columns: ['The first row must name these columns', 'يجب أن يحتوي الصف الأول على أسماء هذه الأعمدة'],
  row: ['Row', 'الصف'],
  other_country: ['{field} does not belong to the chosen country', '{field} لا ينتمي إلى الدولة المختارة'],
  time_taken: ['This time is already taken', 'هذا الموعد محجوز بالفعل'],
  whatsapp_not_connected: ['Your WhatsApp channel is not connected', 'قناة واتساب الخاصة بك غير متصلة'],
  message_stored: ['The message is in the outbox', 'الرسالة في صندوق الصادر'],
  not_set_up: ['This service has not been set up', 'لم يتم إعداد هذه الخدمة'],
  second_factor_unsent: [
    'Login codes go out by e-mail, and a mail to you could not be sent. Please check the mail provider first',
    'تُرسل رموز الدخول بالبريد الإلكتروني، وتعذر إرسال رسالة إليك. يرجى مراجعة مزود البريد أولًا',
  ],
  most_api_clients: ['There can be at most 10 API clients', 'لا يمكن إنشاء أكثر من 10 عملاء API'],
  partner_failed: [
    'The outside service did not answer. Please try again later',
    'لم تستجب الخدمة الخارجية. يرجى المحاولة لاحقًا',
  ],
  file_type: ['Files of this type are not accepted', 'هذا النوع من الملفات غير مقبول'],
  not_your_turn: ['Another member has to approve before you', 'يجب أن يعتمد عضو آخر قبلك'],
  required: ['{field} is required', 'حقل {field} مطلوب'],
  wrong: ['{field} is not valid', 'قيمة حقل {field} غير صحيحة'],
  missing_record: ['{field}: the chosen record does not exist', '{field}: السجل المختار غير موجود'],
  too_short: ['{field} needs at least 8 characters', 'يجب ألا يقل حقل {field} عن 8 أحرف'],
  only_once: ['{field} can be chosen only once', 'يمكن اختيار {field} مرة واحدة فقط'],
  taken: ['{field} is already in use', '{field} مستخدم بالفعل'],
} as const satisfies Record<string, readonly [en: string, ar: string]>

export type ServerText = keyof typeof texts

const labels = { en: english as Record<string, string>, ar: arabic as Record<string, string> }

/** The name of a field as people read it. */
export const fieldLabel = (locale: Locale, field: string) =>
  labels[locale][field] ?? labels[locale][field.replace(/_ids?$/, '')] ?? field.replaceAll('_', ' ')

export const say = (locale: Locale, key: ServerText, field?: string): string =>
  texts[key][locale === 'ar' ? 1 : 0].replace('{field}', () => (field ? fieldLabel(locale, field) : ''))
