/*
 * Shapes complaints and follow-ups as they are read: the stored columns, plus the member,
 * customer, area, contacts and a count of follow-ups for a complaint. The exported types are
 * derived from these records, so a field added here reaches them too.
 */
import { eq } from 'drizzle-orm'
import { counted, many, one, record, type RecordFrom } from '../../core/record'
import { areaRecord } from '../common/areas'
import { shortCustomer } from '../customers'
import { handsOverRecords } from '../team/handover'
import { shortMember } from '../team/members'
import { complaintContacts, complaintFollows as follows, complaints } from './tables'

export const complaintRecord = record(complaints, {
  member: one('member_id', () => shortMember),
  customer: one('customer_id', () => shortCustomer),
  area: one('area_id', () => areaRecord),
  contacts: many(() => record(complaintContacts), 'complaint_id'),
  followups_count: counted(follows.complaint_id),
})

// Only pending complaints fall under this handover; the condition leaves out those with another
// status.
handsOverRecords(complaintRecord, 'member_id', () => eq(complaints.status, 'pending'))

export const followRecord = record(follows)

export type CrmComplaint = RecordFrom<typeof complaintRecord>
export type CrmComplaintFollow = RecordFrom<typeof followRecord>
