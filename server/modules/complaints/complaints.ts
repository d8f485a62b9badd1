/*
 * Serves complaints and the follow-ups beneath them as two resources. A follow-up is reached
 * through its complaint: listing and creating both look the complaint up through complaintResource
 * first, so the complaint's own access rules decide who gets in. The complete hooks fill in values
 * that the caller does not send.
 */
import { asc, eq } from 'drizzle-orm'
import type { Purpose } from '../../core/access'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { during, enteredBy, resource } from '../../core/resource'
import { contactLines, faultOfCustomer, historyOf } from '../customers'
import { complaintRecord, followRecord } from './record'
import { complaintContacts, complaintFollows, complaints } from './tables'

export const complaintsPath = 'modules/crm/complaints'

export const complaintResource = resource(complaintsPath, complaintRecord, {
  fields: ['customer_id', 'area_id', 'status', 'description', 'response', 'closed_at'],
  lines: { contacts: contactLines(complaintContacts, 'complaint_id') },
  member: 'member_id',
  alsoRead: context => historyOf(context, complaints),
  rights: { delete: { own: 'crm_delete_complaints', all: 'crm_delete_complaints_all' } },
  filters: ['customer_id', 'area_id', 'status'],
  where: { date_range: (range, context) => during(complaints.created_at, range, context) },
  complete(context, values, before) {
    enteredBy('member_id')(context, values, before)
    const { status, closed_at } = { ...before, ...values }
    // The test is on the merged row, so editing a closed complaint keeps its stored date, and
    // closing one without a date takes the current time. Reopening sets closed_at to null, unless
    // the same request brings a date.
    if (status === 'closed') values.closed_at = closed_at ?? now(context)
    else if (before?.status === 'closed') values.closed_at ??= null
  },
  check: faultOfCustomer,
})

const complaintId = async (context: Context, purpose: Purpose) =>
  (await complaintResource.row(context, context.params.complaint, purpose)).id

export const followResource = resource(`${complaintsPath}/{complaint}/follows`, followRecord, {
  fields: ['description', 'response'],
  scope: async (context, purpose) => eq(complaintFollows.complaint_id, await complaintId(context, purpose)),
  order: [asc(complaintFollows.id)],
  // The parent is set only on creation and comes from the path. The purpose 'update' asks for more
  // than the right to view the complaint.
  async complete(context, values, before) {
    if (!before) values.complaint_id = await complaintId(context, 'update')
  },
  check(_context, values, before) {
    // Judged on the merged row: clearing the description passes while a response is still stored.
    // Text of spaces alone counts as empty.
    const { description, response } = { ...before, ...values }
    return description?.trim() || response?.trim() ? undefined : { description: 'required' }
  },
})
