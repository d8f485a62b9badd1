/*
 * Keeps the phone calls that members log and ties them to customers and recorded calls. A post
 * goes through `store` to the resource, where `complete` fills in what the caller did not send and
 * `check` refuses wrong values. Two listeners carry on from there: a customer made from a log is
 * written back to the logs, and a log is kept from being recorded as two calls.
 */
import { and, desc, eq, isNull, ne, or } from 'drizzle-orm'
import { done } from '../../core/answers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { post } from '../../core/endpoint'
import { onEventOf } from '../../core/events'
import { asId } from '../../core/query'
import { dealt, idsOf, one, only, record, type RecordFrom } from '../../core/record'
import { invalid, type FieldErrors } from '../../core/refusal'
import { during, matches, resource } from '../../core/resource'
import { calls } from '../calls/tables'
import { customerWithNumber, dialledNumber, digitsOf, extendCustomers, pickableCustomers } from '../customers'
import { customers } from '../customers/tables'
import { shortMember } from '../team/members'
import { callLogs } from './tables'

export const callLogsPath = 'modules/crm/call-logs'

/**
 * The link is stored on the call, not on the log. One query fetches the calls for all rows, and a
 * log without one gets null.
 */
const recordedCall = async ({ db }: Context, rows: { id: number }[]) => {
  const found = await db
    .select({ id: calls.id, log: calls.link_call_log_id })
    .from(calls)
    .where(among(calls.link_call_log_id, idsOf(rows)))
  return dealt(
    rows,
    found.map(({ id, log }) => [log, id]),
  ).map(ids => ids.at(0) ?? null)
}

const logRecord = record(callLogs, {
  member: one('member_id', () => shortMember),
  customer: one('customer_id', () => only(record(customers), ['id', 'company_name', 'member_id'])),
  call_id: recordedCall,
})

export type CrmCallLog = RecordFrom<typeof logRecord>

const logs = resource(callLogsPath, logRecord, {
  methods: ['list', 'get'],
  fields: ['customer_id', 'phone_number', 'country_code', 'duration'],
  member: 'member_id',
  filters: ['customer_id'],
  where: {
    // Text with digits is searched by its digits, so dashes and spaces do not matter. Text without
    // any, such as 'Unknown', is searched as it stands.
    search: text => matches([callLogs.number, callLogs.phone_number], digitsOf(String(text)) || text),
    date_range: (range, context) => during(callLogs.called_at, range, context),
  },
  order: [desc(callLogs.called_at), desc(callLogs.id)],
  events: false,
  async complete(context, values, before) {
    // Set on creation only, so an update keeps the member and the time.
    if (!before) Object.assign(values, { member_id: context.member!.id, called_at: now(context) })
    if (values.phone_number) values.number = await dialledNumber(context, values.phone_number)

    const { customer_id, phone_number } = { ...before, ...values }
    // A customer already named or stored wins over the number, even when the number changes.
    // Sending null has the number looked up again.
    values.customer_id = customer_id ?? (await customerWithNumber(context, phone_number!)) ?? null
  },
  async check(context, values, before): Promise<FieldErrors | void> {
    // A missing duration gives NaN, which is not below 0 and passes.
    if (Number(values.duration) < 0) return { duration: 'wrong' }
    const { customer_id, phone_number } = { ...before, ...values }
    // An unchanged customer is not checked again. A new one must be the owner of the number or one
    // whom the caller may pick.
    if (customer_id && customer_id !== before?.customer_id) {
      const pickable = and(eq(customers.id, customer_id), pickableCustomers(context))
      const isCalled = customer_id === (await customerWithNumber(context, phone_number!))
      if (!isCalled && !(await context.db.$count(customers, pickable))) return { customer_id: 'missing_record' }
    }
  },
})

const store = async (context: Context) => {
  const { body } = context
  return body.id
    ? done(context, 'updated', await logs.update(context, body.id, body))
    : done(context, 'created', await logs.create(context, body))
}

/** When a customer is created from a log, the log and all other calls to that number are linked to him. */
onEventOf(customers, async (context, { name, record, sent }) => {
  if (name !== 'created' || !sent?.link_call_log_id) return
  const { id, number } = await logs.row(context, sent.link_call_log_id, 'update')
  // The named log is linked even if it had another customer, the others only if they had none. An
  // empty number links the named log alone.
  await context.db
    .update(callLogs)
    .set({ customer_id: record.id })
    .where(or(eq(callLogs.id, id), number ? and(eq(callLogs.number, number), isNull(callLogs.customer_id)) : undefined))
})

// Returns the log id from the request with the customer.
extendCustomers({ fields: { link_call_log_id: ({ body }, rows) => rows.map(() => asId(body?.link_call_log_id)) } })

/** A log can be recorded as a call only once, by somebody who may see it. */
onEventOf(calls, async (context, { name, record, changes }) => {
  // Other changes to a call skip the check. The count below leaves out the call itself.
  if (!record.link_call_log_id || !(name === 'created' || changes.link_call_log_id)) return
  const { id } = await logs.row(context, record.link_call_log_id, 'update')
  if (await context.db.$count(calls, and(eq(calls.link_call_log_id, id), ne(calls.id, record.id))))
    throw invalid({ link_call_log_id: 'taken' })
})

/**
 * The resource offers only reading, so `store` adds the one path for writing.
 */
export default [...logs, post(callLogsPath, store, { for: 'person' })]
