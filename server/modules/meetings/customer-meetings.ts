/*
 * Gives staff the endpoint for meetings between customers and lends the portal its list settings,
 * host field and time check. The resource limits each caller to meetings whose host he may pick.
 * Before a write, check compares times and customers; after it, saved ties the participants to the
 * meeting's id.
 */
import { and, desc, sql, type SQL } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { asId, asIds, asList } from '../../core/query'
import { linked, one, only, record, tie, type Field, type RecordFrom } from '../../core/record'
import type { FieldErrors } from '../../core/refusal'
import { byTextOf, during, equals, resource } from '../../core/resource'
import { pickableCustomers } from '../customers'
import { customers } from '../customers/tables'
import { customerMeetings as meetings, meetingParticipants, type CustomerMeetingRow } from './tables'
import { texts } from './texts'

export const meetingsPath = 'modules/common/customers/meetings'

const namedCustomer = only(record(customers), ['id', 'company_name'])
export const host = one('host_id', () => namedCustomer)
const participants = linked(meetingParticipants, 'meeting_id', 'customer_id', () => namedCustomer)
/**
 * Reads the participants already loaded on each record, so they must be filled first; the records
 * that use it name participants before it.
 */
export const participant_ids: Field<number[]> = (_context, _rows, records) =>
  records.map(meeting => meeting.participants.map(({ id }: { id: number }) => id))

const meetingRecord = record(meetings, { host, participants, participant_ids })
export type CustomerMeeting = RecordFrom<typeof meetingRecord>

/**
 * Without a condition it gives undefined, which adds no limit, instead of a subquery with an empty
 * where.
 */
const hostedBy = (those?: SQL) => those && sql`${meetings.host_id} in (select id from ${customers} where ${those})`

/** For the lists of the staff and of the portal. */
export const listing = {
  order: [desc(meetings.starts_at), desc(meetings.id)],
  search: ['name'] as const,
  filters: ['status'] as const,
  where: {
    date_range: (range: unknown, context: Context) => during(meetings.starts_at, range, context),
    meeting_id: (id: unknown) => equals(meetings.id, id),
    host_name: byTextOf(meetings.host_id, [customers.company_name]),
  },
}

/**
 * Equal times pass, and so does a missing one, because comparing with undefined is false.
 */
export const faultOfTimes = ({ starts_at, ends_at }: Partial<CustomerMeetingRow>): FieldErrors =>
  ends_at! < starts_at! ? { ends_at: texts.ends_before_start } : {}

/** Somebody who already takes part in the meeting can stay. */
const faultOfCustomers = async (context: Context, host_id?: number, before?: CustomerMeetingRow) => {
  // Compares a count of rows with a count of ids, so the ids must be distinct: [5, 5] would find
  // one row for two ids.
  const arePickable = async (ids: number[]) =>
    (await context.db.$count(customers, and(among(customers.id, ids), pickableCustomers(context)))) === ids.length
  const former = before ? (await participants(context, [before]))[0].map(({ id }) => id) : []
  // An entry that asId cannot read stays as 0 instead of vanishing, so it still has to be found.
  const sent = new Set(asList(context.body.participant_ids).map(id => asId(id) ?? 0))
  const errors: FieldErrors = {}
  if (host_id && !(await arePickable([host_id]))) errors.host_id = 'missing_record'
  if (!(await arePickable([...sent].filter(id => !former.includes(id))))) errors.participant_ids = 'missing_record'
  return errors
}

const arranging = 'common_update_customers'

/**
 * The status is not among the fields, so a new meeting starts with the column's default.
 */
export default resource(meetingsPath, meetingRecord, {
  ...listing,
  fields: ['name', 'host_id', 'starts_at', 'ends_at', 'notes'],
  scope: (context, purpose) => hostedBy(pickableCustomers(context, purpose)),
  rights: { create: arranging, update: arranging, delete: arranging },
  // Stored values lie beneath the sent ones, so that moving only the end is still compared with
  // the stored start.
  check: async (context, values, before) => ({
    ...faultOfTimes({ ...before, ...values }),
    ...(await faultOfCustomers(context, values.host_id, before)),
  }),
  async saved(context, { id }, body) {
    // An omitted list leaves the participants alone, while an empty one is passed on to tie.
    if (body.participant_ids !== undefined)
      return tie(context, meetingParticipants, { meeting_id: id }, 'customer_id', asIds(body.participant_ids))
  },
})
