import { modelClass } from '@contract/models'
import { linked, many, one, record, type Field, type RecordFrom } from '../../core/record'
import { approvalOf, approvedAt, approverList, ofApproval } from '../approvals/record'
import { ownCustomers, printedCustomer } from '../customers'
import { attachedFiles } from '../files/record'
import { shortItem } from '../items'
import { shortProject } from '../projects'
import { commentsCount } from '../team/comments'
import { shortMember } from '../team/members'
import { quotationLines } from './lines'
import { customerQuotations, quotationContacts, quotationParticipants, type QuotationRow } from './tables'

const contacts = many(() => record(quotationContacts), 'quotation_id')
type Contact = Awaited<ReturnType<typeof contacts>>[number][number]

const primaryContact: Field<Contact | null> = (_context, _rows, records: { contacts: Contact[] }[]) =>
  records.map(({ contacts }) => contacts.find(({ is_primary }) => is_primary) ?? null)

export const quotationRecord = record(customerQuotations, {
  total: (_, rows: QuotationRow[]) => rows.map(({ price }) => price),
  member: one('member_id', () => shortMember),
  participants: linked(quotationParticipants, 'quotation_id', 'member_id', () => shortMember),
  customer: printedCustomer(context => ownCustomers(context, 'view')),
  project: one('project_id', () => shortProject),
  contacts,
  primary_contact: primaryContact,
  items: quotationLines.field({ item: one('item_id', () => shortItem) }),
  files: attachedFiles(customerQuotations),
  approval: approvalOf(modelClass.customerQuotation),
  approvers: approverList,
  requires_approval: ofApproval(approval => Boolean(approval?.approvers.length)),
  is_multi_approval: ofApproval(approval => Boolean(approval?.is_multi_approval)),
  approved_at: approvedAt,
  comments_count: commentsCount(modelClass.customerQuotation),
})

export type CrmCustomerQuotation = RecordFrom<typeof quotationRecord>
export type CrmCustomerQuotationItem = CrmCustomerQuotation['items'][number]
