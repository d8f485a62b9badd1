import { longestResponse } from '@contract/after-sale'
import { and, sql, type SQL } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { asBorder, startOfToday } from '../../core/dates'
import { asList } from '../../core/query'
import { one, record, type RecordFrom } from '../../core/record'
import { byTextOf, equals, resource, type ListFilter } from '../../core/resource'
import { customers } from '../customers/tables'
import { shortMember } from '../team/members'
import { readingRequests, requestsPath, seenRequests } from './access'
import { requestRecord } from './request-record'
import { repairs, serviceContracts, serviceRequests, type RequestRow } from './tables'

// Service orders whose visit is still to come, or late.

/**
 * The time within which the contract promises a visit. Only for data from before 2026-12-30: it may be longer than is allowed
 * today.
 */
const promised = sql`make_interval(
  hours => case response_unit when 'hours' then least(response_time, ${longestResponse.hours}) else 0 end,
  days => case response_unit when 'days' then least(response_time, ${longestResponse.days}) else 0 end)`

/** When the visit for a service order is due: on its planned date, or else at the latest time that its contract promises. */
const dueAt = sql<string>`coalesce(${serviceRequests.visit_date}, (
  select ${serviceRequests.created_at} + ${promised} from ${serviceContracts}
  where ${serviceContracts.id} = ${serviceRequests.contract_id} and response_time is not null))`

/**
 * Service orders whose repair is neither finished nor confirmed, and whose visit is due at such a time. This joins the
 * contracts, because `dueAt` would look up the contract of every stored order.
 */
const waiting = (due: SQL) => sql`(${serviceRequests.id} in (
  select id from (
    select waiting.id, coalesce(visit_date, waiting.created_at + case when response_time is not null then ${promised} end) as due
    from ${serviceRequests} waiting left join ${serviceContracts} contract on contract.id = contract_id
    left join ${repairs} repair on service_id = waiting.id
    where not repaired and repaired_at is null) open where ${due}))`

const startOfDay = (context: Context) => sql`${startOfToday(context).toISOString()}::timestamptz`

export const isDelayed = (context: Context) => waiting(sql`due < ${startOfDay(context)}`)
const isScheduled = (context: Context) => waiting(sql`due >= ${startOfDay(context)}`)

const datedRecord = record(serviceRequests, {
  date: async ({ db }, rows: RequestRow[]) => {
    const { id } = serviceRequests
    const ids = rows.map(row => row.id)
    const dates = await db
      // Nested in another `sql`, the columns keep the names of their tables. Contracts have a `created_at`, too.
      .select({ id, date: sql`${dueAt}`.mapWith(serviceRequests.visit_date) })
      .from(serviceRequests)
      .where(among(id, ids))
    const byId = new Map(dates.map(row => [row.id, row.date]))
    return rows.map(row => byId.get(row.id) as Date)
  },
  representative: one('representative_id', () => shortMember),
  dateable: (context, rows: RequestRow[]) => requestRecord.complete(context, rows),
  title: (_context, _rows, records: { dateable: { serviceable: { company_name: string } | null } }[]) =>
    records.map(({ dateable }) => dateable.serviceable?.company_name ?? ''),
})

export type AfsDatedRequest = RecordFrom<typeof datedRecord>

const dueDuring: ListFilter = (range, context) => {
  const [from, to] = asList(range).map((border, index) => asBorder(border, context, index > 0)?.toISOString())
  return and(
    from ? sql`${dueAt} >= ${from}::timestamptz` : undefined,
    to ? sql`${dueAt} <= ${to}::timestamptz` : undefined,
  )
}

const dated = (name: string, condition: (context: Context) => SQL) =>
  resource(`${requestsPath}/${name}`, datedRecord, {
    methods: ['list'],
    fields: [],
    scope: context => and(seenRequests(context), condition(context)),
    where: {
      title: byTextOf(serviceRequests.serviceable_id, [customers.company_name]),
      date_range: dueDuring,
      member_id: id => equals(serviceRequests.representative_id, id),
    },
    order: [dueAt, sql`${serviceRequests.id}`],
    rights: { view: readingRequests },
  })

export default [...dated('scheduled-requests', isScheduled), ...dated('delayed-requests', isDelayed)]
