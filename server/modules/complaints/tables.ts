/*
 * Defines the tables for complaints, their contacts and their follow-ups. The contacts and
 * follow-ups belong to one complaint and go with it when it is deleted, whereas a complaint
 * outlives its member and is left with an empty member_id.
 */
import { complaintStatuses } from '@contract/complaints'
import { text } from 'drizzle-orm/pg-core'
import { moment, ref, table } from '../../core/columns'
import { areas } from '../common/tables'
import { contactColumns, customers } from '../customers/tables'
import { members } from '../team/tables'

export const complaints = table(
  'complaints',
  {
    member_id: ref(() => members, 'set null'),
    customer_id: ref(() => customers).notNull(),
    area_id: ref(() => areas).notNull(),
    status: text({ enum: complaintStatuses }).notNull().default('pending'),
    description: text(),
    response: text(),
    closed_at: moment(),
  },
  { indexes: [['created_at']] },
)

/**
 * A function, so that each of the two tables gets a column object of its own instead of sharing
 * one.
 */
const ofComplaint = () => ({ complaint_id: ref(() => complaints, 'cascade').notNull() })

export const complaintContacts = table('complaint_contacts', { ...ofComplaint(), ...contactColumns() })

/** What the customer added later, and what he was told. */
export const complaintFollows = table('complaint_follows', { ...ofComplaint(), description: text(), response: text() })
