/*
 * Puts together what is read out for a quotation: the table's own columns plus fields from
 * contacts, members, files, approvals and other modules. The field functions written here get a
 * whole batch of rows and answer with one value per row, in the order of the rows, so a batch
 * costs a fixed number of queries. The exported types are derived from the record, so a field
 * added or renamed here changes them too.
 */
import { invoiceNumber } from '@contract/invoices'
import { modelClass } from '@contract/models'
import { and, eq, inArray } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { linked, many, one, record, type Field, type RecordFrom } from '../../core/record'
import { approvalOf, approvedAt, approverList, ofApproval } from '../approvals/record'
import { ownCustomers, printedCustomer } from '../customers'
import { attachedFiles } from '../files/record'
import { invoices } from '../invoices/tables'
import { shortItem } from '../items'
import { shortProject } from '../projects'
import { salesOrders } from '../sales/tables'
import { commentsCount } from '../team/comments'
import { shortMember } from '../team/members'
import { quotationLines } from './lines'
import { customerQuotations, quotationContacts, quotationParticipants, type QuotationRow } from './tables'

const contacts = many(() => record(quotationContacts), 'quotation_id')
type Contact = Awaited<ReturnType<typeof contacts>>[number][number]

/**
 * Makes no query of its own: it searches the contacts that the `contacts` field has loaded, so a
 * record that uses it needs that field as well. Without a contact marked as primary the value is
 * null, even if there are other contacts.
 */
const primaryContact: Field<Contact | null> = (_context, _rows, records: { contacts: Contact[] }[]) =>
  records.map(({ contacts }) => contacts.find(({ is_primary }) => is_primary) ?? null)

/** The orders and invoices that were made from a quotation, by their numbers. Forms ask before making another one. */
const handedOver = async ({ db }: Context, rows: { id: number }[]) => {
  // The type goes into both conditions below because orders and invoices can point to other
  // models, whose ids may be the same numbers.
  const [type, ids] = [modelClass.customerQuotation, rows.map(({ id }) => id)]
  const { saleable_type, saleable_id, code } = salesOrders
  const ordered = await db
    .select({ of: saleable_id, code })
    .from(salesOrders)
    .where(and(eq(saleable_type, type), inArray(saleable_id, ids)))
  // Cancelled invoices are left out, so a quotation whose only invoice was cancelled counts as not
  // invoiced.
  const { targetable_type, targetable_id, branch_id, display_id, is_canceled } = invoices
  const invoiced = await db
    .select({ of: targetable_id, branch_id, display_id })
    .from(invoices)
    .where(and(eq(targetable_type, type), inArray(targetable_id, ids), eq(is_canceled, false)))
  // Mapping over the ids keeps the order of the rows and gives a quotation without orders or
  // invoices two empty lists.
  return ids.map(id => ({
    orders: ordered.filter(order => order.of === id).map(order => order.code),
    invoices: invoiced.filter(invoice => invoice.of === id).map(invoiceNumber),
  }))
}

export const quotationRecord = record(customerQuotations, {
  // The price under a second name, which is the path that the sample letter in the seed prints.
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
  handed_over: handedOver,
})

export type CrmCustomerQuotation = RecordFrom<typeof quotationRecord>
export type CrmCustomerQuotationItem = CrmCustomerQuotation['items'][number]
