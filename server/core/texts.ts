/*
 * Turns keys of texts and names of fields into English or Arabic words. `say` picks a text and
 * puts the field's label into it. That label comes first from the app that is answering, then from
 * two maps with the client's shared texts, the additions below and what apps add through
 * `nameFields`. The maps serve the whole process, whereas the answering app's names travel with
 * the work started in `speakingFor`. A field without any name is shown as it is written, with
 * blanks for underscores.
 */
import { AsyncLocalStorage } from 'node:async_hooks'
import { isolatedIn } from '@contract/isolated'
import arabic from '../../client/locales/ar/shared.json'
import english from '../../client/locales/en/shared.json'

export type Locale = 'en' | 'ar'

/** One text in both languages. */
export type Words = readonly [en: string, ar: string]

/**
 * The texts of an app, for refusals and answers: `new Refusal(409, texts.has_login)`. `{field}` becomes the name of the
 * wrong field.
 */
export const defineTexts = <Name extends string>(given: Record<Name, Words>) => given

/**
 * Puts values into the `{places}` of a text. A value that has a name in both languages appears in the language of the
 * text.
 */
export const filled = (words: Words, values: Record<string, string | number | Record<Locale, string>>): Words => {
  // Both languages are filled, and `say` chooses one later. A `#` before a place is isolated
  // together with the value: `#{number}` with 12 passes `#12` to `isolatedIn`.
  const fill = (locale: Locale) =>
    words[side[locale]].replace(/(#?)\{(\w+)\}/g, (place, sign: string, name: string) => {
      // A place without a value stays as written. That is how `{field}` gets through to `say`,
      // which fills it last.
      if (!Object.hasOwn(values, name)) return place
      const value = values[name]
      return isolatedIn(locale, sign + (typeof value === 'object' ? value[locale] : value))
    })
  return [fill('en'), fill('ar')]
}

/**
 * Five names appear in full; of six, the first five appear and then `…`.
 */
const mostNamed = 5

/** For a text that would be too long with all these names. */
export const firstOf = (names: string[]) =>
  [...names.slice(0, mostNamed), ...(names.length > mostNamed ? ['…'] : [])].join(', ')

/** Texts that all apps use. */
const texts = {
  created: ['Created successfully', 'تم الإنشاء بنجاح'],
  imported: ['Imported successfully', 'تم الاستيراد بنجاح'],
  updated: ['Saved successfully', 'تم الحفظ بنجاح'],
  deleted: ['Deleted successfully', 'تم الحذف بنجاح'],
  invalid: ['Please check what you have entered', 'يرجى مراجعة ما أدخلته'],
  not_json: ['The request could not be read', 'تعذرت قراءة الطلب'],
  not_found: ['This record does not exist', 'هذا السجل غير موجود'],
  forbidden: ['You do not have permission to do this', 'ليست لديك صلاحية للقيام بهذا الإجراء'],
  own_earnings: [
    'What you earn or hold yourself can only be changed by the owner, or by a colleague with this right',
    'لا يعدل ما تتقاضاه أو ما في عهدتك إلا المالك أو زميل لديه هذه الصلاحية',
  ],
  rights_not_held: [
    'You can only grant or revoke apps and permissions that you have yourself',
    'لا يمكنك منح التطبيقات والصلاحيات أو سحبها إلا إذا كانت ممنوحة لك',
  ],
  unauthenticated: ['Please log in to continue', 'يرجى تسجيل الدخول للمتابعة'],
  tenant_not_found: ['This company account does not exist', 'حساب الشركة هذا غير موجود'],
  failed: ['Something went wrong. Please try again', 'حدث خطأ ما. يرجى المحاولة مرة أخرى'],
  login_failed: ['The email address or password is incorrect', 'البريد الإلكتروني أو كلمة المرور غير صحيحة'],
  still_running: [
    'The former change is still being carried out. Please try again in a moment',
    'ما زال التغيير السابق قيد التنفيذ. يرجى المحاولة بعد قليل',
  ],
  too_many_attempts: [
    'Too many attempts. Please wait 15 minutes and try again',
    'محاولات كثيرة جدًا. يرجى الانتظار 15 دقيقة ثم المحاولة مرة أخرى',
  ],
  account_inactive: ['This account is not active', 'هذا الحساب غير نشط'],
  address_refused: ['Your company does not allow access from this IP address', 'لا تسمح شركتك بالدخول من عنوان IP هذا'],
  captcha_wrong: ['Please confirm again that you are not a robot', 'يرجى التأكيد مرة أخرى أنك لست روبوتًا'],
  code_wrong: [
    'This code is incorrect or no longer valid. You can log in again for a new one',
    'هذا الرمز غير صحيح أو انتهت صلاحيته. يمكنك تسجيل الدخول مرة أخرى للحصول على رمز جديد',
  ],
  link_expired: [
    'This link is no longer valid. Please request a new one',
    'هذا الرابط لم يعد صالحًا. يرجى طلب رابط جديد',
  ],
  maintenance: ['The system is under maintenance', 'النظام تحت الصيانة'],
  in_use: ['This record is in use and cannot be deleted', 'هذا السجل مستخدم ولا يمكن حذفه'],
  saved_otherwise: [
    'This was already saved, as it stood before your last changes. Please open the saved record and change it there',
    'تم حفظ هذه البيانات من قبل كما كانت قبل تعديلاتك الأخيرة. يرجى فتح السجل المحفوظ وتعديله هناك',
  ],
  changed_meanwhile: [
    'Somebody has changed this record since you opened it. Please open it again and repeat your changes',
    'تم تعديل هذا السجل بعد أن فتحته. يرجى فتحه مرة أخرى وإعادة تعديلاتك',
  ],
  too_large: ['This file is too large', 'حجم الملف كبير جدًا'],
  disk_full: [
    'The server has hardly any room left. Please tell those who run it',
    'لا تكاد تتبقى أي مساحة على الخادم. يرجى إبلاغ من يدير الخادم',
  ],
  too_much: ['This is more than can be sent at once', 'حجم البيانات أكبر مما يمكن إرساله دفعة واحدة'],
  too_many_at_once: [
    'Too much was asked for at once. Please try again in a moment',
    'عدد الطلبات في وقت واحد أكبر من المسموح. يرجى المحاولة بعد قليل',
  ],
  too_many_entries: ['{field} has too many entries', 'عدد العناصر في حقل {field} أكبر من المسموح'],
  too_many_rows: [
    'This spreadsheet is too large. Please split it into files of up to 20,000 rows',
    'جدول البيانات كبير جدًا. يرجى تقسيمه إلى ملفات لا تزيد على 20,000 صف',
  ],
  not_spreadsheet: ['This file is not an .xlsx spreadsheet', 'هذا الملف ليس جدول بيانات بصيغة ‎.xlsx'],
  sheet_columns: ['The first row must hold these column names', 'يجب أن يحتوي الصف الأول على أسماء هذه الأعمدة'],
  too_many_to_export: [
    'These are too many results for one file. Please narrow the filters',
    'عدد النتائج أكبر من أن يتسع له ملف واحد. يرجى تضييق نطاق البحث',
  ],
  row: ['Row', 'الصف'],
  other_country: ['{field} does not belong to the selected country', 'قيمة حقل {field} لا تتبع الدولة المختارة'],
  not_set_up: ['This service has not been set up', 'لم يتم إعداد هذه الخدمة'],
  no_mail_provider: [
    'The email was not sent: no email provider has been set up in the settings',
    'لم يتم إرسال البريد الإلكتروني: لم يتم إعداد مزود بريد في الإعدادات',
  ],
  file_type: ['Files of this type are not accepted', 'هذا النوع من الملفات غير مقبول'],
  required: ['{field} is required', 'حقل {field} مطلوب'],
  wrong: ['{field} is not valid', 'قيمة حقل {field} غير صحيحة'],
  missing_record: ['{field}: the selected record does not exist', '{field}: السجل المختار غير موجود'],
  one_segment: [
    '{field} cannot contain blanks or any of / \\ ? #',
    'لا يمكن أن يحتوي حقل {field} على مسافات أو أي من الرموز / \\ ? #',
  ],
  too_long: ['{field} is too long', 'قيمة حقل {field} طويلة جدًا'],
  too_short: ['{field} needs at least 8 characters', 'يجب ألا يقل حقل {field} عن 8 أحرف'],
  too_common: [
    'Many people use this password, so it is soon guessed. Please choose another one',
    'كلمة المرور هذه شائعة ويسهل تخمينها. يرجى اختيار كلمة مرور أخرى',
  ],
  above_zero: ['{field} must be above 0', 'يجب أن تكون قيمة حقل {field} أكبر من 0'],
  not_negative: ['{field} cannot be below 0', 'لا يمكن أن تقل قيمة حقل {field} عن 0'],
  only_once: ['{field} can be selected only once', 'يمكن اختيار {field} مرة واحدة فقط'],
  before_start: ['The end cannot be before the start', 'لا يمكن أن تسبق النهاية البداية'],
  taken: ['{field} is already in use', 'قيمة حقل {field} مستخدمة بالفعل'],
} as const satisfies Record<string, Words>

/** The name of a shared text, a text of an app, or a text that is ready to show. */
export type ServerText = keyof typeof texts | Words | { text: string }

/** Names of fields that the client's shared texts do not have, or that need another name here. */
const fields: Record<string, Words> = {
  adoption_class: [english.customer_adoption_class, arabic.customer_adoption_class],
  app_currency: [english.system_currency, arabic.system_currency],
  apps: [english.applications, arabic.applications],
  avatar: [english.image, arabic.image],
  base_url: [english.url, arabic.url],
  body: [english.content, arabic.content],
  campaign_name: [english.campaign, arabic.campaign],
  country_code: [english.country, arabic.country],
  root_type: [english.customer_root_type, arabic.customer_root_type],
  state_id: [english.province, arabic.province],
  model_name: [english.resource, arabic.resource],
  fields: ['Fields', 'الحقول'],
  folder: ['Folder', 'المجلد'],
  headers: ['Headers', 'الترويسات'],
  params: ['Query Parameters', 'معاملات الاستعلام'],
  permission_set: ['Permission Set', 'مجموعة الصلاحيات'],
  permissions: ['Permissions', 'الصلاحيات'],
  primary_key: ['Primary Key', 'المفتاح الأساسي'],
  request_method: ['Request Method', 'طريقة الطلب'],
  request_uri: ['Request URI', 'مسار الطلب'],
  scheduled_payments: [english.installments, arabic.installments],
  start_date: ['Start Date', 'تاريخ البدء'],
  week_day: [english.day, arabic.day],
}

/**
 * Positions within `Words`. They must follow the order of that tuple, because `filled`, `labelOf`
 * and `say` index with them.
 */
const side = { en: 0, ar: 1 } as const

/**
 * Maps rather than plain objects, so that a field called `constructor` finds nothing instead of an
 * inherited function.
 */
const labels = { en: new Map(Object.entries<string>(english)), ar: new Map(Object.entries<string>(arabic)) }

/**
 * Replaces what a field was called before, in both languages together.
 */
const name = (names: Record<string, Words>) => {
  for (const [field, [en, ar]] of Object.entries(names)) {
    labels.en.set(field, en)
    labels.ar.set(field, ar)
  }
}
// Has to run before `shared` is taken, so that the names in `fields` count as shared too.
// Otherwise an app could replace a name that stands only there, for everybody.
name(fields)
/**
 * A fixed copy of the keys. What `nameFields` adds later is not in it, so when two apps name the
 * same field, the later call wins outside `speakingFor`.
 */
const shared = new Set(labels.en.keys())

/**
 * Each run keeps its own names across awaits, so answers given at the same time do not mix. A run
 * with `undefined` inside another one switches the outer names off.
 */
const speaking = new AsyncLocalStorage<Record<string, Words> | undefined>()

/** While an app answers, fields have the names that this app gives them. */
export const speakingFor = <T>(names: Record<string, Words> | undefined, work: () => T) => speaking.run(names, work)

/** Other apps use these names only for fields that would have none. */
export const nameFields = (names: Record<string, Words>) =>
  name(Object.fromEntries(Object.entries(names).filter(([field]) => !shared.has(field))))

/**
 * The answering app comes first, even for a field that `nameFields` has skipped. An unknown word
 * gives undefined, on which the fallback in `knownLabel` relies.
 */
const labelOf = (locale: Locale, word: string) => {
  const own = speaking.getStore()
  return own && Object.hasOwn(own, word) ? own[word][side[locale]] : labels[locale].get(word)
}

/** The name that people use for a word of the system, such as a state, if there is one. */
export const knownLabel = (locale: Locale, word: string) =>
  labelOf(locale, word) ?? labelOf(locale, word.replace(/_ids?$/, ''))

/**
 * The name of a field for people: `items.3.quantity` is "Quantity", `area.name` is "Area". `unnamed` hears of words
 * without a text.
 */
export const fieldLabel = (locale: Locale, field: string, unnamed?: (word: string) => void): string => {
  // The whole field is tried first, so a dotted path with a text of its own is not taken apart.
  // `knownLabel` also tries it without the ending: `permission_set_id` finds `permission_set`.
  const known = knownLabel(locale, field)
  if (known) return known
  // A single word ends the recursion. `unnamed` is called only here, so it hears each nameless
  // part of a path by itself.
  if (!field.includes('.')) {
    unnamed?.(field)
    return field.replaceAll('_', ' ')
  }
  // First everything up to the last index goes, then a closing name: `employee.user.name` becomes
  // `employee`. The order matters: `items.3.name` becomes `name`, which has no dot before it and
  // stays. The other way round, `items.3` would be left.
  const path = field.replace(/^.*\.\d+\./, '').replace(/(\.user)?\.(company_)?name$/, '')
  // No part holds a dot any more, so the calls go just one level deeper.
  return path
    .split('.')
    .map(part => fieldLabel(locale, part, unnamed))
    .join(' - ')
}

/** Developers easily overlook a heading that is only the name of a field. */
const tellUnnamed = (word: string) =>
  console.error(
    `The spreadsheet column "${word}" has no name. Give it a text in client/locales/en/shared.json and ar/shared.json, ` +
      'or in the `fieldNames` of its app.',
  )

/** The heading of a field's column in spreadsheets. */
export const headingOf = (locale: Locale, field: string) => fieldLabel(locale, field, tellUnnamed)

/** A refusal for `customer_id` speaks of the customer, because that is what the picker asks for. */
const refusedLabel = (locale: Locale, field: string) => {
  // For `items.2.item_id` this is `items.2.item`. Without such an ending it equals `field`, and
  // the choice below makes no difference.
  const record = field.replace(/_ids?$/, '')
  // Labels are looked up by the last part of the path, here `item_id` and `item`. The full path
  // still goes to `fieldLabel`, which shortens it itself.
  const [name, recordName] = [field, record].map(path => path.split('.').at(-1)!)
  // The English label decides for both languages. The record replaces the field only if that label
  // ends in ' ID' and the record has a label too. `state_id` has the label of `province`, so it is
  // kept and does not turn into `state`. A field without a label of its own is kept as well, and
  // `knownLabel` then tries it without the ending.
  return fieldLabel(locale, labelOf('en', name)?.endsWith(' ID') && labelOf('en', recordName) ? record : field)
}

/**
 * `say('en', 'required', 'customer_id')` takes '{field} is required' and gives 'Customer is
 * required'. Without a field, the place becomes empty.
 */
export const say = (locale: Locale, text: ServerText, field?: string): string => {
  const words = typeof text === 'string' ? texts[text] : text
  // A pair is an array without a `text` property, which tells it from a ready text. The ready text
  // is returned untouched. The label is given through a function, because `replace` would read a
  // `$&` in a plain string as a pattern.
  return 'text' in words
    ? words.text
    : words[side[locale]].replace('{field}', () => (field ? refusedLabel(locale, field) : ''))
}
