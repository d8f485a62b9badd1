import { modelClass } from '@contract/models'
import { and, count, eq } from 'drizzle-orm'
import { among } from '../../core/columns'
import { idsOf, linked, many, one, record, type Field, type RecordFrom } from '../../core/record'
import { approvalOf, type Approval } from '../approvals/record'
import { shortCustomer } from '../customers/record'
import { attachedFiles } from '../files/record'
import { shortItem } from '../items/record'
import { shortProject } from '../projects/record'
import { shortMember } from '../team/members'
import { memberComments } from '../team/tables'
import { quotationLines } from './lines'
import { customerQuotations, quotationContacts, quotationParticipants, type QuotationRow } from './tables'

const contacts = many(() => record(quotationContacts), 'quotation_id')
type Contact = Awaited<ReturnType<typeof contacts>>[number][number]

const primaryContact: Field<Contact | null> = (_context, _rows, records: { contacts: Contact[] }[]) =>
  records.map(({ contacts }) => contacts.find(({ is_primary }) => is_primary) ?? null)

const ofApproval =
  <V>(read: (approval: Approval | null) => V): Field<V> =>
  (_context, _rows, records) =>
    records.map(({ approval }) => read(approval))

const commentsCount: Field<number> = async ({ db }, rows) => {
  const { commentable_type, commentable_id } = memberComments
  const threads = await db
    .select({ id: commentable_id, comments: count() })
    .from(memberComments)
    .where(and(eq(commentable_type, modelClass.customerQuotation), among(commentable_id, idsOf(rows))))
    .groupBy(commentable_id)
  return rows.map(row => threads.find(({ id }) => id === row.id)?.comments ?? 0)
}

export const quotationRecord = record(customerQuotations, {
  total: (_, rows: QuotationRow[]) => rows.map(({ price }) => price),
  member: one('member_id', () => shortMember),
  participants: linked(quotationParticipants, 'quotation_id', 'member_id', () => shortMember),
  customer: one('customer_id', () => shortCustomer),
  project: one('project_id', () => shortProject),
  contacts,
  primary_contact: primaryContact,
  items: quotationLines.field({ item: one('item_id', () => shortItem) }),
  files: attachedFiles(customerQuotations),
  approval: approvalOf(modelClass.customerQuotation),
  approvers: ofApproval(approval => approval?.approvers ?? []),
  requires_approval: ofApproval(approval => Boolean(approval?.approvers.length)),
  is_multi_approval: ofApproval(approval => Boolean(approval?.is_multi_approval)),
  approved_at: ofApproval(approval => approval?.approved_at ?? null),
  comments_count: commentsCount,
})

export type CrmCustomerQuotation = RecordFrom<typeof quotationRecord>
export type CrmCustomerQuotationItem = CrmCustomerQuotation['items'][number]
