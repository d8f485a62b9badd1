import { modelClass } from '@contract/models'
import { and, count, eq } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { idsOf, linked, many, one, record, type Field, type RecordFrom } from '../../core/record'
import { approvalOf, type Approval } from '../approvals/record'
import { ownCustomers } from '../customers/access'
import { shortCustomer } from '../customers/record'
import { customers } from '../customers/tables'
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

const withMember = record(customers, { ...shortCustomer.fields, member: one('member_id', () => shortMember) })

/** Templates print what is noted about a customer too; that comes only to those who look after him. */
const customer = async (context: Context, rows: QuotationRow[]) => {
  const { id, notes, rating, birthday } = customers
  const ids = rows.flatMap(row => row.customer_id ?? [])
  const noted = await context.db
    .select({ id, notes, rating, birthday })
    .from(customers)
    .where(and(among(id, ids), ownCustomers(context)))
  const found = await one('customer_id', () => withMember)(context, rows)
  return found.map(short => short && ({ ...short, ...noted.find(entry => entry.id === short.id) } as typeof short))
}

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
  customer,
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
