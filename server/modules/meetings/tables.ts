import { meetingStatuses } from '@contract/meetings'
import { text } from 'drizzle-orm/pg-core'
import { code, flag, list, moment, ref, secret, table } from '../../core/columns'
import { calls } from '../calls/tables'
import { customers } from '../customers/tables'
import { members } from '../team/tables'

/** Meetings between customers. Members arrange them, and the host answers in the portal. */
export const customerMeetings = table(
  'customer_meetings',
  {
    name: text().notNull(),
    host_id: ref(() => customers, 'cascade').notNull(),
    starts_at: moment().notNull(),
    ends_at: moment().notNull(),
    status: text({ enum: meetingStatuses }).notNull().default('pending'),
    /** When the host last changed the time. */
    rescheduled_at: moment(),
    notes: text().notNull().default(''),
  },
  { indexes: [['starts_at']] },
)

export const meetingParticipants = table(
  'customer_meeting_participants',
  {
    meeting_id: ref(() => customerMeetings, 'cascade').notNull(),
    customer_id: ref(() => customers, 'cascade').notNull(),
  },
  { unique: [['meeting_id', 'customer_id']] },
)

/** A member's offer to meet a customer. Whoever has its link can book it once. */
export const scheduledMeetings = table(
  'scheduled_meetings',
  {
    /** The secret part of its link. */
    token: secret(text().notNull()),
    member_id: ref(() => members, 'cascade').notNull(),
    customer_id: ref(() => customers, 'cascade').notNull(),
    call_id: ref(() => calls, 'set null'),
    /** From here on, the values that the visitor has booked. */
    starts_at: moment(),
    name: text(),
    phone_number: code(),
    emails: list(),
    notes: text(),
    /** Whether the company could send the invitations by mail. */
    is_mailed: flag(),
  },
  { unique: [['token']] },
)

export type CustomerMeetingRow = typeof customerMeetings.$inferSelect
export type ScheduledMeetingRow = typeof scheduledMeetings.$inferSelect
