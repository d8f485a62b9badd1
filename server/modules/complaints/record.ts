import { count } from 'drizzle-orm'
import { among } from '../../core/columns'
import { dealt, idsOf, many, one, record, type Field, type RecordFrom } from '../../core/record'
import { areaRecord } from '../common/areas'
import { shortCustomer } from '../customers/record'
import { shortMember } from '../team/members'
import { complaintContacts, complaintFollows as follows, complaints } from './tables'

const followCount: Field<number> = async ({ db }, rows) => {
  const counts = await db
    .select({ id: follows.complaint_id, total: count() })
    .from(follows)
    .where(among(follows.complaint_id, idsOf(rows)))
    .groupBy(follows.complaint_id)
  return dealt(
    rows,
    counts.map(({ id, total }) => [id, total]),
  ).map(([total = 0]) => total)
}

export const complaintRecord = record(complaints, {
  member: one('member_id', () => shortMember),
  customer: one('customer_id', () => shortCustomer),
  area: one('area_id', () => areaRecord),
  contacts: many(() => record(complaintContacts), 'complaint_id'),
  followups_count: followCount,
})

export const followRecord = record(follows)

export type CrmComplaint = RecordFrom<typeof complaintRecord>
export type CrmComplaintFollow = RecordFrom<typeof followRecord>
