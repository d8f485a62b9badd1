import { groupVisibilities, inquiryTypes, lecturerCostTypes, studentPaymentTypes } from '@contract/education'
import { modelClass } from '@contract/models'
import { integer, numeric, text } from 'drizzle-orm/pg-core'
import { flag, html, moment, money, ref, secret, table } from '../../core/columns'
import { branches } from '../common/tables'
import { customers } from '../customers/tables'
import { items } from '../items/tables'
import { members } from '../team/tables'

/** The member who has entered it. */
const maker = () => ref(() => members, 'set null')
const period = () => ({ starts_at: moment().notNull(), ends_at: moment().notNull() })
const degrees = () => numeric({ precision: 9, scale: 6, mode: 'number' })

export const groups = table(
  'lms_groups',
  {
    member_id: maker(),
    name: text().notNull(),
    course_item_id: ref(() => items).notNull(),
    ...period(),
    /** In a private group each session is for one of its students. */
    visibility: text({ enum: groupVisibilities }).notNull().default('public'),
  },
  { model: modelClass.lmsGroup, indexes: [['ends_at'], ['member_id']] },
)

export const groupStudents = table(
  'lms_group_students',
  {
    group_id: ref(() => groups, 'cascade').notNull(),
    customer_id: ref(() => customers).notNull(),
    joined_at: moment().notNull(),
  },
  { unique: [['group_id', 'customer_id']], indexes: [['customer_id']] },
)

export const lecturers = table(
  'lms_lecturers',
  {
    name: text().notNull(),
    member_id: ref(() => members, 'set null'),
    cost_type: text({ enum: lecturerCostTypes }).notNull().default('hours'),
    cost_amount: secret(money().notNull()),
  },
  { indexes: [['member_id']] },
)

export const rooms = table('lms_session_rooms', { name: text().notNull(), enabled: flag(true) })

export const sessions = table(
  'lms_sessions',
  {
    member_id: maker(),
    /** Only for booking the lecturer's fee. Everybody finds the sessions of all branches. */
    branch_id: ref(() => branches).notNull(),
    name: text().notNull(),
    group_id: ref(() => groups).notNull(),
    lecturer_id: ref(() => lecturers),
    /** The student for whom the session is, in a private group. */
    student_id: ref(() => customers),
    room_id: ref(() => rooms),
    ...period(),
    student_count: integer().notNull().default(1),
    meeting_link: text(),
    /** The cost that was agreed with the lecturer for this session, and his fee. */
    cost_type: text({ enum: lecturerCostTypes }),
    cost_amount: secret(money()),
    fee: secret(money().notNull().default(0)),
  },
  {
    model: modelClass.lmsSession,
    indexes: [['starts_at'], ['ends_at'], ['group_id', 'starts_at'], ['lecturer_id', 'starts_at'], ['room_id']],
  },
)

export const materials = table(
  'lms_session_articles',
  {
    member_id: maker(),
    session_id: ref(() => sessions, 'cascade').notNull(),
    title: text().notNull(),
    starts_at: moment().notNull(),
    published: flag(),
    content: html(),
  },
  { indexes: [['session_id'], ['starts_at']] },
)

/** What a student owes for a group. The payments are in its installments. */
export const studentPayments = table(
  'lms_student_payments',
  {
    member_id: maker(),
    branch_id: ref(() => branches).notNull(),
    customer_id: ref(() => customers).notNull(),
    group_id: ref(() => groups).notNull(),
    type: text({ enum: studentPaymentTypes }).notNull().default('cash'),
    amount: money().notNull(),
    currency: text().notNull(),
  },
  {
    model: modelClass.lmsStudentPayment,
    unique: [['customer_id', 'group_id']],
    indexes: [['created_at'], ['group_id']],
  },
)

export const attendances = table(
  'lms_attendances',
  {
    customer_id: ref(() => customers).notNull(),
    session_id: ref(() => sessions).notNull(),
    checkin_at: moment().notNull(),
    checkout_at: moment(),
    checkin_latitude: degrees(),
    checkin_longitude: degrees(),
    checkout_latitude: degrees(),
    checkout_longitude: degrees(),
  },
  { unique: [['session_id', 'customer_id']], indexes: [['customer_id', 'checkin_at'], ['checkin_at']] },
)

export const inquiries = table(
  'lms_inquiries',
  {
    /** Also stored for an anonymous inquiry, so that the student can find it. Nobody else gets it. */
    customer_id: ref(() => customers, 'set null'),
    title: text().notNull(),
    description: text().notNull(),
    type: text({ enum: inquiryTypes }).notNull().default('inquiry'),
    anonymous: flag(),
    closed_at: moment(),
  },
  { model: modelClass.lmsInquiry, indexes: [['customer_id'], ['created_at']] },
)

/** A comment by a member. If `member_id` is empty, it is by the student who has raised the inquiry. */
export const inquiryComments = table(
  'lms_inquiry_comments',
  {
    inquiry_id: ref(() => inquiries, 'cascade').notNull(),
    is_of_staff: flag(),
    member_id: maker(),
    body: text().notNull(),
  },
  { indexes: [['inquiry_id']] },
)

export const surveys = table(
  'lms_surveys',
  {
    member_id: maker(),
    group_id: ref(() => groups, 'cascade').notNull(),
    title: text().notNull(),
    description: text(),
    close_at: moment(),
    /** When the students of the group were told about it. */
    told_at: moment(),
  },
  { indexes: [['group_id']] },
)

export const surveyQuestions = table(
  'lms_survey_questions',
  {
    survey_id: ref(() => surveys, 'cascade').notNull(),
    position: integer().notNull(),
    label: text().notNull(),
  },
  { indexes: [['survey_id']] },
)

export const surveyAnswers = table(
  'lms_survey_answers',
  {
    question_id: ref(() => surveyQuestions, 'cascade').notNull(),
    customer_id: ref(() => customers).notNull(),
    value: numeric({ precision: 3, scale: 1, mode: 'number' }).notNull(),
  },
  { unique: [['question_id', 'customer_id']] },
)

export type GroupRow = typeof groups.$inferSelect
export type SessionRow = typeof sessions.$inferSelect
export type LecturerRow = typeof lecturers.$inferSelect
export type StudentPaymentRow = typeof studentPayments.$inferSelect
export type AttendanceRow = typeof attendances.$inferSelect
export type InquiryRow = typeof inquiries.$inferSelect
export type SurveyRow = typeof surveys.$inferSelect
