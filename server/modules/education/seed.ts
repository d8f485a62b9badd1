/*
 * Fills the education module with sample data, mostly through its own endpoints, with its dates
 * counted back from the moment of seeding. Permissions come first, then items, rooms, lecturers
 * and customers, because groups, schedules and payments refer to their ids. Attendances, lecturer
 * pay, lessons, surveys and inquiries then build on the groups, sessions and students that exist
 * by that point. The sample lists point at each other by index, and arrays such as `items` and
 * `groupIds` turn an index into a real id, so reordering one list changes what belongs together.
 */
import { momentOn, onClock } from '@contract/time-zones'
import type { PermissionKey } from '@contract/apps'
import { eq, isNotNull, lt } from 'drizzle-orm'
import { insertAll } from '../../core/rows'
import type { Seeding } from '../../core/seeding'
import { customers } from '../customers/tables'
import { portalPath, staffPath } from './access'
import type { StudentPayment } from './student-payments'
import type { Survey } from './surveys'
import { attendances, groups, groupStudents, inquiries, inquiryComments, sessions, surveyAnswers } from './tables'

/**
 * Granted to `huda`, in whose name rooms, lecturers, groups, schedules, student payments, surveys
 * and answers to inquiries are posted below. Those endpoints ask for such keys, so removing one
 * can stop the seeding halfway.
 */
const running: PermissionKey[] = [
  'lms_view_groups',
  'lms_modify_groups',
  'lms_modify_groups_all',
  'lms_view_sessions',
  'lms_modify_sessions',
  'lms_modify_sessions_all',
  'lms_view_session_articles',
  'lms_modify_session_articles',
  'lms_modify_session_articles_all',
  'lms_view_lecturers',
  'lms_modify_lecturers',
  'lms_create_session_rooms',
  'lms_update_session_rooms',
  'lms_delete_session_rooms',
  'lms_view_student_payments',
  'lms_modify_student_payments',
  'lms_modify_student_payments_all',
  'lms_view_student_surveys',
  'lms_modify_student_surveys',
  'lms_modify_surveys_all',
  'lms_view_inquiries',
  'lms_modify_inquiries',
  'lms_modify_inquiries_comments',
  'lms_view_reports',
  'lms_view_others_reports',
  'crm_view_reports',
]

/**
 * Has no key that ends in `_all` and none for student payments. It goes to `karim`, who is the
 * lecturer of the first group, and the sample lessons are posted in his name for sessions of that
 * group.
 */
const teaching: PermissionKey[] = [
  'lms_view_groups',
  'lms_view_sessions',
  'lms_modify_sessions',
  'lms_view_session_articles',
  'lms_modify_session_articles',
  'lms_view_reports',
]

const courses = [
  { name: 'Business English', code: 'LMS-EN', price: 2600 },
  { name: 'محاسبة لغير المحاسبين', code: 'LMS-AC', price: 2200 },
]

interface SampleGroup {
  name: string
  course: number
  visibility: 'public' | 'private'
  /** How many days ago. Numbers below zero are in the future. */
  from: number
  /**
   * The last day of the schedule, itself included. With -28 the group still runs for four weeks;
   * with 14 it ended two weeks ago.
   */
  to: number
  /** Counted from the first day: 0 is its weekday, 1 the day after it, and so on. */
  weekday: number
  /**
   * Hours of the day with fractions: 18.5 is 18:30, because `time` multiplies by 60 and gets 1110
   * minutes.
   */
  hours: [from: number, to: number]
  /**
   * Like `course` and `room`, an index into the ids collected while seeding, not an id.
   */
  lecturer: number
  room: number
  /**
   * What each student of the group owes. It has to divide by four without a remainder, as 2600
   * gives 4 times 650, because the installments must add up to the amount or the payment is
   * refused.
   */
  owed: number
}

/**
 * One public group that is running, one private group that is running and one public group that
 * has ended. The spans of the first and third start 77 and 91 days ago, which are whole weeks, so
 * their first days fall on the weekday of today.
 */
const studyGroups: SampleGroup[] = [
  {
    name: 'Business English, evenings',
    course: 0,
    visibility: 'public',
    from: 77,
    to: -28,
    weekday: 0,
    hours: [18, 21],
    lecturer: 0,
    room: 0,
    owed: 2600,
  },
  {
    name: 'English one to one',
    course: 0,
    visibility: 'private',
    from: 32,
    to: -14,
    weekday: 2,
    hours: [17, 18.5],
    lecturer: 1,
    room: 1,
    owed: 3000,
  },
  {
    name: 'المحاسبة للمبتدئين',
    course: 1,
    visibility: 'public',
    from: 91,
    to: 14,
    weekday: 4,
    hours: [16, 19],
    lecturer: 1,
    room: 1,
    owed: 2200,
  },
]

/** `group` is the number of the student's group. The customer with the portal login joins the first one. */
const people: [name: string, referral: string, group: number][] = [
  ['Yasmin Adel', 'Facebook', 0],
  ['Mostafa Gamal', 'Instagram', 0],
  ['نورهان سامي', 'Facebook', 0],
  ['Marina Samir', 'Google', 0],
  ['أحمد فتحي', 'Website', 0],
  ['Hossam Zaki', 'Google', 0],
  ['دعاء إبراهيم', 'WhatsApp', 0],
  ['Sherine Wadie', 'Recommendation', 1],
  ['كريم الشناوي', 'Recommendation', 1],
  ['منة الله حسن', 'Facebook', 2],
  ['Bassem Nabil', 'Google', 2],
  ['رانيا عصام', 'Instagram', 2],
  ['Tamer Lotfy', 'Website', 2],
  ['هبة محمود', 'Facebook', 2],
]

/**
 * A negative number of days puts the start of a lesson in the future: -7 is a week from now.
 */
const lessons: [title: string, daysAgo: number, content: string][] = [
  ['Writing an offer', 21, '<h2>Writing an offer</h2><p>Begin with what the customer needs, then name the price.</p>'],
  [
    'Phone calls',
    7,
    '<h2>Phone calls</h2><ul><li>May I ask who is calling?</li><li>I will put you through.</li><li>Could you repeat that, please?</li></ul>',
  ],
  ['Meetings and minutes', -7, '<p>Please bring the agenda of a meeting that you have attended.</p>'],
]

/**
 * Needs a customer with a portal login and the members `omar`, `huda` and `karim` to exist
 * already. The steps depend on each other's ids, so their order matters.
 */
export const sample = async ({ db, context, as, asCustomer, grant, memberId, daysAgo, random, branches }: Seeding) => {
  await grant('huda', { lms: running })
  await grant('karim', { lms: teaching })
  // Earlier than the oldest group, which starts 91 days ago, so items, rooms, lecturers and
  // customers are older than what uses them.
  const beginning = daysAgo(95)
  const [omar, huda] = [as('omar', { on: beginning }), as('huda', { on: beginning, branch: branches[0] })]
  const timeZone = 'Africa/Cairo'
  // A time of day as a moment of today. The schedule endpoint reads only the clock time from it,
  // so the day itself has no effect.
  const time = (hours: number) => momentOn(onClock(new Date(), timeZone).day, hours * 60, timeZone)
  const dayOf = (days: number) => onClock(daysAgo(days, 9), timeZone).day

  const items: number[] = []
  for (const course of courses)
    items.push((await omar.post('modules/common/resources/items', { ...course, cost: 0, is_service: true })).id)
  const rooms: number[] = []
  for (const name of ['Room Luxor', 'قاعة أسوان'])
    rooms.push((await huda.post(`${staffPath}/session-rooms`, { name })).id)
  const lecturers: number[] = []
  for (const lecturer of [
    { name: 'Karim Fathy', member_id: await memberId('karim'), cost_type: 'hours', cost_amount: 200 },
    { name: 'د. سلوى منير', cost_type: 'sessions', cost_amount: 550 },
  ])
    lecturers.push((await huda.post(`${staffPath}/lecturers`, lecturer)).id)

  // The lowest id wins if several customers have a login. If none has one, the destructuring
  // throws here.
  const [{ id: portalCustomer }] = await db
    .select({ id: customers.id })
    .from(customers)
    .where(isNotNull(customers.user_id))
    .orderBy(customers.id)
  // The portal customer takes place 0, so a person at index n of `people` is at n + 1 in this
  // list.
  const students: { id: number; group: number }[] = [{ id: portalCustomer, group: 0 }]
  for (const [index, [company_name, referral, group]] of people.entries()) {
    const stage = group === 2 ? 'finished_first_time' : 'joined_first_time'
    const { id } = await omar.post('modules/common/resources/customers', {
      company_name,
      referral,
      country_code: 'EG',
      lms: { stage, is_working: index % 2 === 0 },
      contacts: [{ name: company_name, contact_phone: { value: `+20102440${1000 + index * 37}`, country: 'EG' } }],
    })
    students.push({ id, group })
  }

  const groupIds: number[] = []
  // A plain date is parsed as midnight UTC, so `getUTCDay` gives the weekday of that date whatever
  // the time zone of the server.
  const today = new Date(dayOf(0)).getUTCDay()
  for (const [index, group] of studyGroups.entries()) {
    const { name, visibility, from, to, hours, weekday } = group
    // Keeps the order of `students`; the positions in this list later decide who pays how. The
    // first group gets eight ids, the second two and the third five.
    const own = students.filter(student => student.group === index).map(({ id }) => id)
    const { id } = await huda.post(`${staffPath}/groups`, {
      name,
      visibility,
      course_item_id: items[group.course],
      starts_at: daysAgo(from, 8),
      ends_at: daysAgo(to, 18),
    })
    groupIds.push(id)
    await huda.post(`${staffPath}/groups/${id}/students`, { customer_id: own })
    // Weekdays wrap around after Saturday: if today is 5 and `day` is 4, the slot falls on 9 % 7 =
    // 2.
    const slot = (day: number, student_id?: number) => ({
      day: (today + day) % 7,
      starts_time_at: time(hours[0]),
      ends_time_at: time(hours[1]),
      student_id,
    })
    await huda.post(`${staffPath}/sessions-groups`, {
      group_id: id,
      lecturer_id: lecturers[group.lecturer],
      room_id: rooms[group.room],
      student_count: visibility === 'private' ? 1 : own.length,
      meeting_link: index ? null : 'https://meet.example/business-english',
      starts_at: dayOf(from),
      ends_at: dayOf(to),
      // In a private group each student has his own lesson every week.
      sessions: visibility === 'private' ? [slot(weekday, own[0]), slot(weekday + 3, own[1])] : [slot(weekday)],
    })

    // Every third student pays in four installments. The last ones are not due yet.
    for (const [place, customer_id] of own.entries()) {
      // Posts as of the day after the group started, so the sale is dated then and not today.
      const clerk = as('huda', { on: daysAgo(from - 1), branch: branches[0] })
      // In the first group these are the places 1, 4 and 7. Place 5, which stays pending, is
      // therefore a cash payment.
      const byPlan = place % 3 === 1
      const { scheduled_payments, ...owed } = await clerk.post<StudentPayment>(`${staffPath}/student-payments`, {
        customer_id,
        group_id: id,
        type: byPlan ? 'installment' : 'cash',
        amount: group.owed,
        status: index === 0 && place === 5 ? 'pending' : 'completed',
        scheduled_payments: [0, 1, 2, 3].map(part => ({
          amount: group.owed / 4,
          pay_at: daysAgo(from - 1 - part * 30),
          status: part ? 'pending' : 'completed',
        })),
      })
      // The next installments have been paid, except by one student who is late.
      const since = Math.max(1, from - 61)
      // For the first group `since` is 16 and the installments are due 76, 46, 16 and -14 days
      // ago, so three become completed. All parts are sent back, because an installment missing
      // from the list would be withdrawn.
      if (byPlan && place !== 4)
        await as('huda', { on: daysAgo(since), branch: branches[0] }).put(`${staffPath}/student-payments/${owed.id}`, {
          scheduled_payments: scheduled_payments.map((part, at) => ({
            ...part,
            ...(from - 1 - at * 30 >= since && { status: 'completed' }),
          })),
        })
    }
  }

  // Who has attended, and how late.
  const held = await db
    .select({ session: sessions, customer_id: groupStudents.customer_id, visibility: groups.visibility })
    .from(sessions)
    .innerJoin(groups, eq(groups.id, sessions.group_id))
    .innerJoin(groupStudents, eq(groupStudents.group_id, groups.id))
    .where(lt(sessions.ends_at, new Date()))
    .orderBy(sessions.id, groupStudents.id)
  const after = (moment: Date, minutes: number) => new Date(moment.getTime() + Math.round(minutes) * 60_000)
  // The join gives a row for each student of the group, also for private lessons, so there the row
  // must match the student of the session. About 85 of 100 remaining rows count as attended.
  const came = held.filter(
    ({ session, customer_id, visibility }) =>
      (visibility === 'public' || session.student_id === customer_id) && random() < 0.85,
  )
  await insertAll(
    context,
    attendances,
    came.map(({ session, customer_id }) => {
      // In whole minutes, arrival lies between 8 before and 17 after the start, and leaving
      // between 12 before and 8 after the end.
      const [checkin_at, checkout_at] = [
        after(session.starts_at, random() * 25 - 8),
        after(session.ends_at, random() * 20 - 12),
      ]
      return { customer_id, session_id: session.id, checkin_at, checkout_at, created_at: checkin_at }
    }),
  )

  // Lecturers have been paid for sessions more than two weeks ago.
  const due = held.filter(({ session }) => session.ends_at < daysAgo(14)).map(({ session }) => session.id)
  // `held` repeats a session for each of its students, so the set keeps an id from being paid
  // twice in the request.
  await as('huda', { on: daysAgo(13), branch: branches[0] }).post('modules/general-finances/payments', {
    type: 'lms_sessions',
    payable_id: [...new Set(due)],
    multi_payment: true,
    method: 'cash',
  })

  // Also has an id for each student, eight in a row for a session. So -1 is in the last session
  // held and -20 in the third from last.
  const lessonsOf = held.filter(({ session }) => session.group_id === groupIds[0]).map(({ session }) => session.id)
  for (const [title, days, content] of lessons)
    await as('karim', { on: daysAgo(Math.max(days, 1)) }).post(`${staffPath}/session-articles`, {
      session_id: lessonsOf.at(days > 7 ? -20 : -1),
      title,
      starts_at: daysAgo(days),
      published: true,
      content,
    })

  const survey = (days: number, group: number, title: string, questions: string[], close_at: Date | null) =>
    as('huda', { on: daysAgo(days) }).post<Survey>(`${staffPath}/surveys`, {
      group_id: groupIds[group],
      title,
      description: 'Your answers help us to plan the next term.',
      close_at,
      questions,
    })
  const rated = await survey(16, 2, 'كيف كانت الدورة؟', ['وضوح الشرح', 'مواعيد الحصص', 'القاعة والتجهيزات'], daysAgo(6))
  // Values run from 6 to 10 in steps of a half: a draw of 0.5 gives floor(4.5) / 2 = 2, so 8.
  await db.insert(surveyAnswers).values(
    students
      .filter(({ group }) => group === 2)
      .flatMap(({ id: customer_id }) =>
        rated.questions.map(({ id: question_id }) => ({
          question_id,
          customer_id,
          value: 6 + Math.floor(random() * 9) / 2,
        })),
      ),
  )
  await survey(2, 0, 'Halfway through Business English', ['The pace', 'The materials', 'The room'], null)

  // One inquiry is anonymous; others were entered by the staff.
  const portal = (days: number) => asCustomer({ on: daysAgo(days) })
  const answer = async (id: number, days: number, body: string) =>
    as('huda', { on: daysAgo(days) }).post(`${staffPath}/inquiries/${id}/comments`, { body })
  const early = await portal(20).post(`${portalPath}/inquiries`, {
    title: 'Certificate',
    description: 'Do we get a certificate at the end of the course?',
    type: 'inquiry',
  })
  await answer(early.id, 19, 'Yes, on the last evening.')
  await as('huda', { on: daysAgo(19) }).put(`${staffPath}/inquiries/${early.id}/close`)
  await portal(4).post(`${portalPath}/inquiries`, {
    title: 'The room is too cold',
    description: 'The air conditioning blows right at the last row.',
    type: 'complaint',
    anonymous: true,
  })
  const raised = await db
    .insert(inquiries)
    .values([
      {
        customer_id: students[3].id,
        title: 'تعويض حصة',
        description: 'فاتتني حصة الأسبوع الماضي، هل يمكن تعويضها؟',
        type: 'inquiry',
        created_at: daysAgo(9),
      },
      {
        customer_id: students[1].id,
        title: 'Parking',
        description: 'The gate was closed when we left.',
        type: 'complaint',
        created_at: daysAgo(1),
      },
    ])
    .returning()
  // Dated a day after the inquiry to which it belongs, so that the conversation reads in order.
  await db
    .insert(inquiryComments)
    .values({ inquiry_id: raised[0].id, body: 'يوم السبت مناسب لي', created_at: daysAgo(8) })
}
