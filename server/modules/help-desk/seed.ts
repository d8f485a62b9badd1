/*
 * Supplies the first ticket category that the help desk needs, and a set of sample tickets for
 * trying it out. The sample goes through the real endpoints as different people at past dates, so
 * the usual checks and rights apply to it. It first grants rights, then makes categories and
 * labels, and then replays each letter as opening, answer and resolution. Archiving comes last,
 * because it depends on the answers.
 */
import type { TicketPriority } from '@contract/help-desk'
import { asc, eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import type { Seeding } from '../../core/seeding'
import { customerContacts, customers } from '../customers/tables'
import { archiveQuietTickets } from './messages'
import { ticketCategories } from './tables'
import { portalPath, staffPath } from './tickets'

export const needs = {
  /** Without a category, no customer could open a ticket. */
  first_ticket_category: async ({ db }: Context) => {
    // Inserting only into an empty table lets this run again without adding a second category. The
    // column default makes the category visible, which the portal demands of a chosen category.
    const name = { en: 'General', ar: 'عام' }
    if (!(await db.$count(ticketCategories))) await db.insert(ticketCategories).values({ name })
  },
}

/**
 * Letters refer to these by position, so category 2 means Repairs, and a new order here would move
 * tickets to other categories.
 */
const categories = [
  ['Delivery', 'التوصيل'],
  ['Invoices', 'الفواتير'],
  ['Repairs', 'الإصلاحات'],
  ['Questions', 'الاستفسارات'],
]
const labels = [
  ['Urgent site', 'موقع عاجل'],
  ['Warranty', 'ضمان'],
  ['Call back', 'معاودة الاتصال'],
]

/** Who wrote it: the customer in the portal, or a member after a phone call. */
type By = 'portal' | 'layla' | 'karim' | 'nobody'
/**
 * The hours run from the opening of a ticket to its resolution. They have an effect only together
 * with an answer, because the loop leaves a letter without an answer early.
 */
type Course = { hours?: number; answer?: string }

/**
 * The letters run from oldest to newest, so tickets are created in the order of their dates. Those
 * without hours are not resolved: they stay open or, if answered long enough ago, are archived at
 * the end.
 */
const letters: [days: number, by: By, category: number, TicketPriority, title: string, message: string, Course?][] = [
  [
    92,
    'layla',
    2,
    'high',
    'Desk drawer is stuck',
    'The top drawer no longer opens.',
    { hours: 26, answer: 'Our technician has replaced the rail.' },
  ],
  [
    90,
    'portal',
    0,
    'normal',
    'Two chairs are missing',
    'We received ten chairs and ordered twelve.',
    { hours: 50, answer: 'The other two leave the warehouse tomorrow.' },
  ],
  [
    87,
    'karim',
    1,
    'low',
    'نسخة من الفاتورة',
    'نحتاج إلى نسخة مختومة من فاتورة الشهر الماضي.',
    { hours: 5, answer: 'تم إرسال النسخة بالبريد الإلكتروني.' },
  ],
  [
    83,
    'layla',
    3,
    'low',
    'Opening hours of the showroom',
    'Are you open on Fridays?',
    { answer: 'Yes, from two in the afternoon.' },
  ],
  [
    80,
    'layla',
    2,
    'critical',
    'الطابعة لا تعمل',
    'توقفت الطابعة عن العمل منذ الصباح.',
    { hours: 3, answer: 'تم تغيير وحدة التغذية.' },
  ],
  [
    76,
    'layla',
    0,
    'normal',
    'Delivery to the second floor',
    'Can your team carry the cabinets upstairs?',
    { answer: 'They can, please keep the lift free.' },
  ],
  [
    71,
    'layla',
    1,
    'high',
    'Discount is not on the invoice',
    'We agreed on five percent.',
    { hours: 30, answer: 'A corrected invoice is on its way.' },
  ],
  [
    66,
    'karim',
    3,
    'normal',
    'ألوان الأقمشة المتاحة',
    'هل يتوفر اللون الرمادي الفاتح؟',
    { answer: 'نعم، وسنرسل لكم عينة.' },
  ],
  [
    61,
    'layla',
    2,
    'high',
    'Screen flickers',
    'One of the new screens flickers after an hour.',
    { hours: 70, answer: 'It was exchanged under warranty.' },
  ],
  [
    57,
    'portal',
    3,
    'low',
    'Catalog for the spring',
    'When will the new catalog be ready?',
    { answer: 'In two weeks. We will send you one.' },
  ],
  [
    52,
    'layla',
    0,
    'critical',
    'تأخر التوصيل',
    'كان من المفترض أن تصل الشحنة أمس.',
    { hours: 8, answer: 'وصلت الشحنة صباح اليوم.' },
  ],
  [
    47,
    'layla',
    1,
    'normal',
    'Change of the billing address',
    'Please use our new address from now on.',
    { hours: 2, answer: 'Done.' },
  ],
  [
    43,
    'layla',
    2,
    'normal',
    'Loose table leg',
    'One leg of the meeting table is loose.',
    { hours: 44, answer: 'The bolts were tightened and checked.' },
  ],
  [
    39,
    'karim',
    3,
    'high',
    'Offer for forty desks',
    'We are moving to a larger office.',
    { answer: 'A representative will visit you on Sunday.' },
  ],
  [35, 'layla', 0, 'low', 'موعد التسليم القادم', 'متى يصل باقي الطلب؟', { hours: 20, answer: 'يصل يوم الثلاثاء.' }],
  [
    31,
    'layla',
    2,
    'critical',
    'Cabinet door fell off',
    'Nobody was hurt, but it cannot be used.',
    { hours: 6, answer: 'The hinges were replaced the same day.' },
  ],
  [
    28,
    'layla',
    1,
    'normal',
    'رقم التسجيل الضريبي',
    'الرقم المطبوع على الفاتورة غير صحيح.',
    { hours: 12, answer: 'تم تصحيح الرقم وإعادة إصدار الفاتورة.' },
  ],
  [
    25,
    'portal',
    2,
    'high',
    'Armrest is torn',
    'The fabric came apart after a month.',
    { hours: 90, answer: 'We have sent you a new armrest.' },
  ],
  [
    22,
    'layla',
    0,
    'normal',
    'Wrong color delivered',
    'We ordered oak and received walnut.',
    { hours: 60, answer: 'The tops were exchanged.' },
  ],
  [
    19,
    'layla',
    3,
    'low',
    'How to clean the leather chairs',
    'Which cleaner may we use?',
    { answer: 'A damp cloth and mild soap are enough.' },
  ],
  [
    16,
    'karim',
    1,
    'high',
    'Paid twice',
    'Our bank shows two transfers for one invoice.',
    { answer: 'We are checking this with accounting.' },
  ],
  [
    13,
    'layla',
    2,
    'normal',
    'قفل الخزانة معطل',
    'المفتاح لا يدور في القفل.',
    { hours: 28, answer: 'تم تركيب قفل جديد.' },
  ],
  [11, 'nobody', 3, 'low', 'Training for the printer', 'Could somebody show our team how to scan?'],
  [
    9,
    'layla',
    0,
    'critical',
    'Boxes arrived wet',
    'Six boxes of paper cannot be used.',
    { answer: 'New boxes are packed. May we deliver tomorrow?' },
  ],
  [
    7,
    'layla',
    1,
    'normal',
    'Statement of account',
    'Please send us the last quarter.',
    { hours: 4, answer: 'You will find it in your inbox.' },
  ],
  [
    5,
    'portal',
    2,
    'normal',
    'Lamp does not turn on',
    'We have tried another bulb.',
    { answer: 'Please send us a picture of its label.' },
  ],
  [4, 'nobody', 0, 'high', 'تغيير عنوان التوصيل', 'نرجو التوصيل إلى فرع المعادي.'],
  [
    2,
    'layla',
    3,
    'normal',
    'Spare keys',
    'We need two more keys for the pedestal units.',
    { answer: 'Which number is on the lock?' },
  ],
  [1, 'layla', 2, 'high', 'Scanner feeds two pages at once', 'It happens with thin paper.'],
  [0, 'portal', 0, 'normal', 'Delivery before the weekend', 'Can our order arrive on Thursday?'],
]

/**
 * The category and label endpoints take names grouped by language, so the pair Warranty and ضمان
 * becomes en.name and ar.name. The direct insert in needs uses the shape of the column instead.
 */
const inBoth = ([en, ar]: string[]) => ({ translations: { en: { name: en }, ar: { name: ar } } })

export const sample = async ({ db, as, asCustomer, grant, memberId, daysAgo }: Seeding) => {
  await grant('layla', {
    hd: ['hd_view_tickets', 'hd_create_tickets', 'hd_update_tickets', 'hd_delete_tickets', 'hd_view_reports'],
  })
  await grant('karim', { hd: ['hd_view_tickets', 'hd_create_tickets'] })

  // The oldest letter is 92 days old, so 100 days puts the categories and labels before the first
  // ticket.
  const omar = as('omar', { on: daysAgo(100) })
  // Posts one name at a time, so the returned ids keep the order of the names and can be picked by
  // position.
  const made = async (path: string, names: string[][]) => {
    const ids: number[] = []
    for (const name of names) ids.push((await omar.post(`modules/hd/members/${path}`, inBoth(name))).id)
    return ids
  }
  const [categoryIds, labelIds] = [await made('categories', categories), await made('labels', labels)]

  // Pairs of company name and contact e-mail for the tickets that staff open. These name no user,
  // and the staff check then demands a name.
  const known = await db
    .select({ name: customers.company_name, email: customerContacts.email })
    .from(customers)
    .innerJoin(customerContacts, eq(customerContacts.customer_id, customers.id))
    .orderBy(asc(customerContacts.id))
    .limit(12)
  // The null leaves a ticket without an assigned member.
  const members = { layla: await memberId('layla'), karim: await memberId('karim'), nobody: null }

  for (const [index, letter] of letters.entries()) {
    const [days, by, category, priority, title, message, { hours, answer } = {}] = letter
    const on = daysAgo(days, 8)
    // Adds hours to the opening time but stops at the present, so that no step is dated in the
    // future. With 26 hours, a ticket opened 92 days ago is resolved a little over a day later.
    const later = (passed: number) => new Date(Math.min(on.getTime() + passed * 3600_000, Date.now()))
    const text = { title, message, category_id: categoryIds[category] }
    // Layla also acts for portal letters and for those assigned to nobody.
    const staff = by === 'karim' ? 'karim' : 'layla'
    // Indexes 0, 3, 6 and so on get no label. Index 4 gets labelIds[1], because 4 % 3 is 1.
    const label_ids = index % 3 ? [labelIds[index % labelIds.length]] : []
    const assigned = { priority, label_ids, member_id: members[by === 'portal' ? 'layla' : by] }
    // The contacts repeat when they run out: with 12 of them, the letter at index 13 takes the
    // pair at index 1.
    const { id } =
      by === 'portal'
        ? await asCustomer({ on }).post(portalPath, text)
        : await as(staff, { on }).post(staffPath, { ...text, ...assigned, ...known[index % known.length] })
    if (!answer) continue

    // The portal accepts only title, message and category from the form, so priority, labels and
    // member follow in a staff update.
    if (by === 'portal') await as('layla', { on: later(1) }).put(`${staffPath}/${id}`, assigned)
    await as(staff, { on: later(1) }).post(`${staffPath}/${id}/messages`, { message: answer })
    // Resolving demands hd_update_tickets, which the grant above does not give to karim, so omar
    // resolves his tickets.
    if (hours) await as(by === 'karim' ? 'omar' : 'layla', { on: later(hours) }).post(`${staffPath}/${id}/resolve`)
  }
  // Archives the answered but unresolved letters whose answer is older than 30 days, such as the
  // one from 83 days ago. The one from 19 days ago stays open.
  await as('omar').run(archiveQuietTickets)
}
