/*
 * Serves the inquiries of customers as a resource with its own rights for a member's own entries
 * and for those of all. Before saving, the customer and the linked service order are both checked,
 * and `enteredBy` deals with `member_id`.
 */
import { desc } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { one, record, type RecordFrom } from '../../core/record'
import type { FieldErrors } from '../../core/refusal'
import { during, enteredBy, resource } from '../../core/resource'
import { faultOfCustomer, shortCustomer } from '../customers'
import { shortMember } from '../team/members'
import { base } from './access'
import { requestResource } from './requests'
import { inquiries } from './tables'

// What customers ask about, and the service order to which it belongs.

const inquiryRecord = record(inquiries, {
  customer: one('customer_id', () => shortCustomer),
  member: one('member_id', () => shortMember),
})

export type AfsInquiry = RecordFrom<typeof inquiryRecord>

type Row = typeof inquiries.$inferSelect

/**
 * The order is looked up through `requestResource.seen` with the caller's context, so one that
 * this does not find is reported as missing.
 */
const faultOfService = async (context: Context, values: Partial<Row>, before?: Row): Promise<FieldErrors> => {
  // An unchanged link is not checked again, so an inquiry can still be edited by someone for whom
  // the lookup would fail.
  if (!values.service_id || values.service_id === before?.service_id) return {}
  return (await requestResource.seen(context, values.service_id)) ? {} : { service_id: 'missing_record' }
}

export const inquiriesPath = `${base}/inquiries`

export default resource(inquiriesPath, inquiryRecord, {
  fields: ['customer_id', 'call_type', 'type', 'sub_type', 'service_id', 'inquiry_content', 'reply'],
  filters: ['customer_id', 'type', 'call_type'],
  where: { date_range: (range, context) => during(inquiries.created_at, range, context) },
  order: [desc(inquiries.id)],
  rights: {
    view: ['afs_inquiries_view', 'afs_inquiries_modify', 'afs_modify_inquiries_all'],
    create: ['afs_inquiries_modify', 'afs_modify_inquiries_all'],
    update: { own: 'afs_inquiries_modify', all: 'afs_modify_inquiries_all' },
    delete: { own: 'afs_inquiries_modify', all: 'afs_modify_inquiries_all' },
  },
  complete: enteredBy('member_id'),
  // Both checks run, so faults of customer and order are reported together.
  check: async (context, values, before) => ({
    ...(await faultOfCustomer(context, values, before)),
    ...(await faultOfService(context, values, before)),
  }),
})
