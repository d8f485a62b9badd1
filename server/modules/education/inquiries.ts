/*
 * Lets students raise inquiries in the portal and staff answer them by comments. Both sides read
 * the same tables through different records: those for staff leave out the student of an anonymous
 * inquiry, those for the portal name him. An answer by staff stops the student from editing or
 * deleting his inquiry, and closing it stops edits and new comments. The portal's resource and the
 * comment threads switch off the automatic events and raise their own, so that an anonymous
 * student isn't given away.
 */
import { modelClass } from '@contract/models'
import { and, desc, eq, sql } from 'drizzle-orm'
import { done } from '../../core/answers'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { del, put } from '../../core/endpoint'
import { changingTables, raise, type EventName } from '../../core/events'
import { asId } from '../../core/query'
import { one, record, withheld, type AnyRow, type RecordFrom } from '../../core/record'
import { notFound, Refusal } from '../../core/refusal'
import { resource, type ResourceOptions } from '../../core/resource'
import { raiseCreated, updateRow } from '../../core/rows'
import { shortUser } from '../auth/users'
import { customers } from '../customers/tables'
import { shortMember } from '../team/members'
import { portalPath, staffPath } from './access'
import { shortStudent } from './record'
import { inquiries, inquiryComments, type InquiryRow } from './tables'
import { texts } from './texts'

// Only the student himself may know who has raised an anonymous inquiry, not even the owner. So this record is used for
// all answers to staff and for all events of their changes, and nothing can be filtered or sorted by the student.

const named = (rows: InquiryRow[]) => rows.map(row => ({ customer_id: row.anonymous ? null : row.customer_id }))

const inquiryRecord = record(inquiries, {
  // The id is blanked before the lookup below, so an anonymous student's record isn't even fetched
  // for staff.
  customer_id: (_context, rows: InquiryRow[]) => named(rows).map(({ customer_id }) => customer_id ?? undefined),
  customer: async (context, rows: InquiryRow[]) =>
    (await one('customer_id', () => shortStudent)(context, named(rows))).map(student => student ?? undefined),
})

/**
 * May name the student, because it is used only with resources whose scope is the reader's own
 * inquiries.
 */
const portalRecord = record(inquiries, { customer: one('customer_id', () => shortStudent) })

export type Inquiry = RecordFrom<typeof inquiryRecord>

type CommentRow = typeof inquiryComments.$inferSelect

/** Staff appear with their titles. The student appears only if the reader may know him. */
const authors = (mayName: (inquiry: InquiryRow) => boolean) => async (context: Context, rows: CommentRow[]) => {
  const staff = await one('member_id', () => shortMember)(context, rows)
  // The first row stands for all of them, so the rows must belong to one inquiry and there must be
  // at least one. The scope in `thread` keeps to a single inquiry.
  const [inquiry] = await context.db.select().from(inquiries).where(eq(inquiries.id, rows[0].inquiry_id))
  const student = record(customers, { user: one('user_id', () => shortUser) })
  const raised = inquiry.customer_id && mayName(inquiry) ? await student.find(context, inquiry.customer_id) : undefined
  return rows.map(({ is_of_staff }, index) => {
    const member = staff[index]
    // A staff comment whose member isn't found gets no author, rather than falling through to the
    // student.
    if (is_of_staff) return member && { title: member.title, user: member.user }
    return raised ? { title: null, user: raised.user } : undefined
  })
}

const commentRecordFor = (mayName: (inquiry: InquiryRow) => boolean) =>
  record(inquiryComments, {
    is_of_staff: withheld,
    member_id: withheld,
    // Still tells staff that an anonymous comment came from a student, while `author` stays empty.
    author_type: (_context, rows: CommentRow[]): string[] =>
      rows.map(row => (row.is_of_staff ? modelClass.member : modelClass.customer)),
    author: authors(mayName),
  })

const staffComments = commentRecordFor(({ anonymous }) => !anonymous)
const portalComments = commentRecordFor(() => true)

export type InquiryComment = RecordFrom<typeof staffComments>

const listing = {
  fields: [],
  order: [desc(inquiries.created_at), desc(inquiries.id)],
} satisfies Partial<ResourceOptions<typeof inquiries>>

const staffInquiries = resource(`${staffPath}/inquiries`, inquiryRecord, {
  ...listing,
  methods: ['list', 'get'],
  rights: { view: 'lms_view_inquiries' },
})

/** The student's own inquiries. Members may open the portal's pages, but find none. */
const own = ({ customer }: Context) => (customer ? eq(inquiries.customer_id, customer.id) : sql`false`)

const shownToStudent = resource(`${portalPath}/inquiries`, portalRecord, {
  ...listing,
  for: 'user',
  methods: ['list', 'get'],
  scope: own,
})

changingTables.add(inquiries)
changingTables.add(inquiryComments)

/** Raises no event for an anonymous inquiry, because the audit log would show the student's name. */
const tellOfStudent = async (context: Context, name: EventName, row: InquiryRow, before?: InquiryRow) => {
  // Looks at both states. When an anonymous inquiry becomes a named one, even that update raises
  // no event; later ones do.
  if (row.anonymous || before?.anonymous) return
  const [record] = await inquiryRecord.complete(context, [row])
  await raise(context, { name, table: inquiries, record, before, after: before && row })
}

/**
 * Only comments of staff count. A student who has commented on his own inquiry can still change
 * it.
 */
const refuseAnswered = async ({ db }: Context, { id }: InquiryRow) => {
  if (await db.$count(inquiryComments, and(eq(inquiryComments.inquiry_id, id), eq(inquiryComments.is_of_staff, true))))
    throw new Refusal(409, texts.inquiry_answered)
}

const portalInquiries = resource(`${portalPath}/inquiries`, portalRecord, {
  for: 'customer',
  methods: ['create', 'update', 'delete'],
  events: false,
  fields: ['title', 'description', 'type', 'anonymous'],
  scope: own,
  // An update is refused once the inquiry is closed or answered. On creation the student comes
  // from the context, not from the request.
  async complete(context, values, before) {
    if (!before) values.customer_id = context.customer!.id
    else if (before.closed_at) throw new Refusal(409, texts.inquiry_closed)
    else await refuseAnswered(context, before)
  },
  // Only this direction is refused, since the name has been shown already. An anonymous inquiry
  // may still become a named one.
  check: (_context, { anonymous }, before) =>
    before && anonymous && !before.anonymous ? { anonymous: texts.named_already } : undefined,
  saved: (context, row, _body, before) => tellOfStudent(context, before ? 'updated' : 'created', row, before),
  // The check must come before the delete. The event can follow it, because `row` is still in
  // memory.
  async remove(context, row) {
    await refuseAnswered(context, row)
    await context.db.delete(inquiries).where(eq(inquiries.id, row.id))
    await tellOfStudent(context, 'deleted', row)
  },
})

/**
 * Closing again keeps the first closing time.
 */
const closed = (context: Context, { closed_at }: InquiryRow) => ({ closed_at: closed_at ?? now(context) })

const closeByStaff = put(
  `${staffPath}/inquiries/{id}/close`,
  async context => {
    const before = await staffInquiries.row(context, context.params.id, 'update')
    return done(context, texts.closed_now, await updateRow(context, inquiryRecord, before, closed(context, before)))
  },
  { can: 'lms_modify_inquiries' },
)

const closeByStudent = put(
  `${portalPath}/inquiries/{id}/close`,
  async context => {
    const before = await portalInquiries.row(context, context.params.id, 'update')
    // Written directly, with the event left to tellOfStudent, which stays silent if the inquiry is
    // anonymous. Nothing here calls refuseAnswered, so a student can also close an inquiry that
    // has been answered.
    const closing = context.db.update(inquiries).set(closed(context, before)).where(eq(inquiries.id, before.id))
    const [after] = await closing.returning()
    await tellOfStudent(context, 'updated', after, before)
    return done(context, texts.closed_now, (await portalRecord.complete(context, [after]))[0])
  },
  { for: 'customer' },
)

// The comments on an inquiry, newest first.

type InquiriesOf = Pick<typeof staffInquiries, 'row'>

/**
 * The same comments for both sides. The `row` passed in decides which inquiries can be reached: in
 * the portal, only the student's own.
 */
const thread = (
  path: string,
  { row }: InquiriesOf,
  comments: typeof staffComments,
  access: Pick<ResourceOptions, 'for' | 'rights'>,
) =>
  resource(`${path}/inquiries/{inquiry_id}/comments`, comments, {
    ...access,
    methods: ['list', 'create'],
    events: false,
    fields: ['body'],
    scope: async context => eq(inquiryComments.inquiry_id, (await row(context, context.params.inquiry_id)).id),
    async complete(context, values) {
      const { id, closed_at } = await row(context, context.params.inquiry_id, 'update')
      if (closed_at) throw new Refusal(409, texts.inquiry_closed)
      // The client sends only the body. The inquiry and the author are taken from the path and the
      // context, so nobody can write in another's name.
      Object.assign(values, { inquiry_id: id, is_of_staff: !context.customer, member_id: context.member?.id })
    },
    // A student's comment on an anonymous inquiry raises no event, but an answer by staff does.
    // Events use staffComments for both sides, so they never carry more than staff may see.
    async saved(context, comment) {
      const { anonymous } = await row(context, context.params.inquiry_id)
      if (anonymous && context.customer) return
      await raiseCreated(context, staffComments, [comment])
    },
  })

/** The owner can delete comments of his staff, but not those of students. */
const removeComment = del(
  `${staffPath}/inquiries/{inquiry_id}/comments/{id}`,
  async context => {
    const { db, params } = context
    // The conditions are part of the delete itself, so a student's comment matches no row and is
    // answered like an unknown id. Once the last staff comment is gone, refuseAnswered lets the
    // student edit his inquiry again.
    const [comment] = await db
      .delete(inquiryComments)
      .where(
        and(
          eq(inquiryComments.id, asId(params.id) ?? 0),
          eq(inquiryComments.inquiry_id, asId(params.inquiry_id) ?? 0),
          eq(inquiryComments.is_of_staff, true),
        ),
      )
      .returning()
    if (!comment) throw notFound()
    // The raw row can be raised here, because only comments of staff get this far.
    await raise(context, { name: 'deleted', table: inquiryComments, record: comment as AnyRow })
    return done(context, 'deleted')
  },
  { for: 'owner' },
)

export default [
  ...staffInquiries,
  closeByStaff,
  ...shownToStudent,
  ...portalInquiries,
  closeByStudent,
  ...thread(staffPath, staffInquiries, staffComments, {
    rights: { view: 'lms_view_inquiries', create: 'lms_modify_inquiries_comments' },
  }),
  ...thread(portalPath, shownToStudent, portalComments, { for: 'user' }),
  removeComment,
]
