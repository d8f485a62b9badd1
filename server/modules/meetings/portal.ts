/*
 * Lets customers read the meetings in which they are host or participant, and lets the host answer
 * or move one. Reading is a resource without writable fields, whose scope depends on the customer
 * in the context. Both changes go through byHost, which finds the row by that same scope before it
 * reads any input.
 */
import { sql } from 'drizzle-orm'
import { done } from '../../core/answers'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { post } from '../../core/endpoint'
import { readInput } from '../../core/input'
import { linked, only, record, type RecordFrom } from '../../core/record'
import { forbidden, invalid } from '../../core/refusal'
import { refuseChanged, resource } from '../../core/resource'
import { updateRow } from '../../core/rows'
import { customerRecord, portalValues } from '../customers'
import { customers } from '../customers/tables'
import { faultOfTimes, host, listing, participant_ids } from './customer-meetings'
import { customerMeetings as meetings, meetingParticipants, type CustomerMeetingRow } from './tables'

const portalPath = 'modules/ciu/customers/meetings'

/**
 * These fields are resolved by the customers' own record, so they are borrowed from there for the
 * card.
 */
const { contacts, area, country, state } = customerRecord.fields

/**
 * What participants of a meeting see of each other: none of the company's notes, and only those own fields that the
 * portal shows.
 */
const participantCard = only(record(customers, { contacts, area, country, state, custom: portalValues }), [
  'id',
  'created_at',
  'company_name',
  'root_type',
  'country',
  'state',
  'area',
  'contacts',
  'custom',
  'location',
  'address',
  'gender',
  'website',
  'birthday',
])

/**
 * Differs from the staff's record in its participants: they get the fuller card, while the host
 * stays at id and company name.
 */
const portalRecord = record(meetings, {
  host,
  participants: linked(meetingParticipants, 'meeting_id', 'customer_id', () => participantCard),
  participant_ids,
})

export type PortalMeeting = RecordFrom<typeof portalRecord>

/** Members may open the portal's pages, but have no meetings there. */
const own = ({ customer }: Context) =>
  customer
    ? sql`(${meetings.host_id} = ${customer.id}
        or ${meetings.id} in (select meeting_id from ${meetingParticipants} where customer_id = ${customer.id}))`
    : sql`false`

/**
 * Open to members as well as customers, but only for reading; the two posts below are for
 * customers alone.
 */
const shown = resource(portalPath, portalRecord, {
  ...listing,
  for: 'user',
  app: 'common',
  methods: ['list', 'get'],
  fields: [],
  scope: own,
})

/**
 * The order decides the answer: a meeting out of scope is not found, a mere participant is
 * forbidden, and an outdated copy is refused. Only then does read check the input, and if it
 * throws, nothing is written.
 */
const byHost = (path: string, read: (context: Context) => Promise<Partial<CustomerMeetingRow>>) =>
  post(
    `${portalPath}/${path}`,
    async context => {
      const before = await shown.row(context, context.params.id, 'update')
      if (before.host_id !== context.customer!.id) throw forbidden()
      refuseChanged(context.body, before)
      return done(context, 'updated', await updateRow(context, portalRecord, before, await read(context)))
    },
    { for: 'customer', app: 'common' },
  )

/**
 * Takes only the two times from the body, so a name sent along changes nothing, and the status
 * stays as it was.
 */
const reschedule = byHost('{id}', async context => {
  const times = await readInput(context, meetings, ['starts_at', 'ends_at'], context.body)
  const errors = faultOfTimes(times)
  if (errors.ends_at) throw invalid(errors)
  return { ...times, rescheduled_at: now(context) }
})

/**
 * The earlier status is not looked at, so the host can change his answer, but he cannot return to
 * pending.
 */
const answer = byHost('{id}/status', async ({ body: { status } }) => {
  if (status !== 'accepted' && status !== 'refused') throw invalid({ status: 'wrong' })
  return { status }
})

export default [...shown, reschedule, answer]
