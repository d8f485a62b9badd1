/*
 * Creates three sample forms and gives two of them submissions and daily views. The forms are
 * posted to the endpoint as a member, and the answers go through `submit` as if from visitors, so
 * both pass the usual checks and the contact form also creates leads. Rights must be granted
 * before the forms are made, and the forms must exist before they are filled in, because their
 * slugs are needed. Only the views are written straight to their table.
 */
import type { SfsAnswers, SfsFormTranslation } from '@contract/smart-forms'
import type { Context } from '../../core/context'
import type { Seeding } from '../../core/seeding'
import { formsPath } from './forms'
import { submit } from './public'
import { formViews } from './tables'

/**
 * A form with a blank text is refused, so each text needs a value in both languages. `ar` switches
 * only the texts that all the forms share.
 */
const texts = (title: string, description: string, submitted_text: string, ar = false): SfsFormTranslation => ({
  title,
  description,
  submitted_text,
  submit: ar ? 'إرسال' : 'Send',
  refill_text: ar ? 'تعبئة مرة أخرى' : 'Fill in again',
  closed_text: ar ? 'النموذج مغلق حاليًا.' : 'This form is currently closed.',
  max_submissions_text: ar ? 'اكتمل عدد الردود على هذا النموذج.' : 'This form has all the answers it can take.',
})

/**
 * The ids are fixed here instead of being generated, because the actions and the sample answers
 * refer to them.
 */
const named = (id: string, type: string, en: string, ar: string, more: object = {}) => ({
  id,
  type,
  label: { en, ar },
  ...more,
})
/**
 * The names become the keys, and the values are numbered from 0, so three names give option-0 to
 * option-2. Answers contain the value.
 */
const options = (...names: string[]) => ({ selectable: names.map((key, index) => ({ key, value: `option-${index}` })) })
const required = { is_required: true }
/**
 * The value is the id of a field whose answer is used, not a text for the lead.
 */
const answerTo = (value: string) => ({ type: 'field', value })

/**
 * The ids in the action must match those of the fields above it, or the lead lacks these values.
 * The topic is not passed on to the lead.
 */
const contactForm = {
  width: 'centered',
  translations: {
    en: texts(
      'Contact Us',
      'Tell us what you need, and we will call you back.',
      'Thank you. We will be in touch soon.',
    ),
    ar: texts('تواصل معنا', 'أخبرنا بما تحتاجه وسنعاود الاتصال بك.', 'شكرًا لك. سنتواصل معك قريبًا.', true),
  },
  properties: [
    named('name', 'text', 'Name', 'الاسم', required),
    named('phone', 'phone_number', 'Phone', 'الهاتف', required),
    named('email', 'email', 'Email', 'البريد الإلكتروني'),
    named('topic', 'select', 'Topic', 'الموضوع', options('Prices | الأسعار', 'Delivery | التوصيل', 'Visit | زيارة')),
    named('message', 'text', 'Message', 'الرسالة', { multi_lines: true, max_length: 1000, show_length_limit: true }),
  ],
  actions: [
    {
      type: 'tenant_lead',
      active: true,
      data: {
        parameters: {
          name: answerTo('name'),
          contact_phone_number: answerTo('phone'),
          contact_email: answerTo('email'),
          notes: answerTo('message'),
        },
      },
    },
  ],
}

/**
 * Has no actions, so its answers create no leads. The ids of its fields are the keys of the
 * answers in `sample`.
 */
const survey = {
  width: 'full',
  translations: {
    en: texts('How Did We Do?', 'Five short questions about your last order.', 'Thank you for your answers.'),
    ar: texts('ما رأيك في خدمتنا؟', 'خمسة أسئلة قصيرة عن طلبك الأخير.', 'شكرًا لك على إجاباتك.', true),
  },
  properties: [
    named('stars', 'rating', 'Your rating', 'تقييمك', required),
    named(
      'source',
      'select',
      'Where did you buy?',
      'من أين اشتريت؟',
      options('Showroom | المعرض', 'Website | الموقع', 'Representative | المندوب'),
    ),
    named('on_time', 'checkbox', 'My order came on time', 'وصل طلبي في موعده'),
    named('pieces', 'number', 'How many pieces did you order?', 'كم قطعة طلبت؟'),
    named('wish', 'text', 'What could be better?', 'ما الذي يمكن تحسينه؟', { multi_lines: true }),
  ],
  actions: [],
}

/**
 * Takes over the width and fields of the contact form. The empty list of actions must follow the
 * spread, or the action of the contact form would stay. Equal ids in two forms do no harm, because
 * they need to be unique only within a form.
 */
const draft = {
  ...contactForm,
  is_enabled: false,
  translations: {
    en: texts('Trade Fair Registration', 'Visit us at our stand.', 'See you at the fair.'),
    ar: texts('التسجيل في المعرض التجاري', 'زورونا في جناحنا.', 'نراكم في المعرض.', true),
  },
  actions: [],
}

/**
 * The order decides the dates: the first entry becomes the oldest submission. An empty email is
 * not sent at all.
 */
const visitors: [name: string, phone: string, email: string, message: string][] = [
  ['Nadia Fouad', '01001234501', 'nadia@example.com', 'We are opening a second clinic and need 14 chairs.'],
  ['خالد منصور', '01001234502', '', 'أرجو إرسال قائمة أسعار المكاتب.'],
  ['Karma Interiors', '01001234503', 'office@karma.example.com', 'Do you offer discounts for designers?'],
  ['هالة نصر', '01001234504', 'hala@example.com', 'هل يمكن معاينة الطاولات في المعرض؟'],
  ['Peter Samir', '01001234505', 'peter@example.com', 'Please call after four.'],
  ['مدرسة المستقبل', '01001234506', '', 'نحتاج إلى 60 مقعدًا قبل بداية العام الدراسي.'],
  ['Delta Coworking', '01001234507', 'hello@delta.example.com', 'Can you furnish two floors in March?'],
  ['ريم عبد الله', '01001234508', 'reem@example.com', 'ما مدة التوصيل إلى الإسكندرية؟'],
  ['Olive Kitchen', '01001234509', '', 'We are looking for outdoor tables.'],
  ['سامح لطفي', '01001234510', 'sameh@example.com', 'أريد عرض سعر لغرفة اجتماعات.'],
]

/**
 * The empty entries stand for people who skip the question.
 */
const wishes = ['', '', 'More colors', 'توصيل أسرع', 'A call before the delivery', 'تغليف أفضل']

export const sample = async ({ db, as, grant, daysAgo, random, pick }: Seeding) => {
  await grant('mona', {
    sfs: [
      'sfs_view_forms',
      'sfs_create_forms',
      'sfs_update_forms',
      'sfs_delete_forms',
      'sfs_view_submissions',
      'sfs_delete_submissions',
      'sfs_view_reports',
    ],
  })
  // Rights to view only, but for the forms and submissions of all members.
  await grant('layla', { sfs: ['sfs_view_forms_all', 'sfs_view_submissions_all'] })

  // Each form has to be older than its first answer: the contact form is made 60 days ago and
  // first answered 54 days ago, the survey 45 and 44 days ago.
  const make = (form: object, days: number) => as('mona', { on: daysAgo(days) }).post(formsPath, form)
  const contact = await make(contactForm, 60)
  const asked = await make(survey, 45)
  await make(draft, 3)

  // Gives each submission a browser of its own. With the same one, `submit` would refuse a second
  // answer to a form within a day as a repetition.
  let browsers = 0
  /** Sends a form like somebody who has opened its page. */
  const fill = (slug: string, days: number, data: SfsAnswers) =>
    as('omar', { on: daysAgo(days) }).run(given => {
      const browser = `sample ${browsers++}`
      // Removes the member who runs this, so that `submit` sees a visitor. `header` returns the
      // browser's id for any name, which is enough because it is read here to tell senders apart.
      const visitor = { member: undefined, user: undefined, can: () => false, header: () => browser }
      return submit({ ...given, ...visitor, params: { slug }, query: {}, body: { data } } as Context)
    })

  // One submission every 6 days, from 54 days ago to today for the ten visitors. The topics take
  // turns through the three options.
  for (const [index, [name, phone, email, message]] of visitors.entries())
    await fill(contact.slug, 54 - index * 6, {
      name,
      phone,
      ...(email && { email }),
      topic: `option-${index % 3}`,
      message,
    })
  for (let index = 0; index < 30; index++) {
    const wish = pick(wishes)
    // Spreads 30 answers over 44 days, oldest first: index 0 gives 44 days ago, index 28 gives 1
    // and index 29 gives today. The stars run from 3 to 5 in steps of a half.
    await fill(asked.slug, Math.floor((44 * (29 - index)) / 29), {
      stars: 3 + Math.floor(random() * 5) / 2,
      source: `option-${Math.floor(random() * 3)}`,
      on_time: random() < 0.8,
      pieces: 1 + Math.floor(random() * 12),
      ...(wish && { wish }),
    })
  }

  // The 45 days up to today, as dates in UTC such as 2024-03-09. Views are counted once per form
  // and day, so no day may occur twice; two forms make 90 rows with 2 to 10 views each.
  const days = Array.from({ length: 45 }, (_, index) => daysAgo(index).toISOString().slice(0, 10))
  await db
    .insert(formViews)
    .values(
      [contact.id, asked.id].flatMap((form_id: number) =>
        days.map(day => ({ form_id, day, total: 2 + Math.floor(random() * 9) })),
      ),
    )
}
