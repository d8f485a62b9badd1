/*
 * Serves open follow-ups as pages of calendar entries. Each list brings its own condition and
 * order; on a request these are joined with the limits on members and the filters of the query,
 * one page of calls is read, and its rows become entries with customer and member filled in. One
 * border, the start of today, decides between delayed and scheduled, so an open follow-up is in
 * exactly one of the two states. Other modules can build further pairs of lists from a name and a
 * limiting condition.
 */
import { and, asc, desc, gte, lt, type SQL } from 'drizzle-orm'
import { paged, paging } from '../../core/answers'
import type { Context } from '../../core/context'
import { asBorder, startOfToday } from '../../core/dates'
import { get, type Access } from '../../core/endpoint'
import { asList } from '../../core/query'
import { one, outside, record, type Sent } from '../../core/record'
import { during, equals } from '../../core/resource'
import { countRows } from '../../core/totals'
import { shortCustomer } from '../customers'
import { byAskedMembers, withinFilters } from '../team/access'
import { shortMember } from '../team/members'
import { changeableCalls, followUpMember, seeingAllCalls } from './access'
import { byCompanyName } from './filters'
import { calls, type CallRow } from './tables'

/**
 * In SQL a comparison with null is not true, so `lt` and `gte` on this column also leave out the
 * calls that have no open follow-up.
 */
const due = calls.open_follow_up_at

/** How much time a follow-up takes in a calendar. */
export const slotLength = 30 * 60_000

/**
 * Counts by day and not by hour. At 15:00 a follow-up that was due at 9:00 today is still
 * scheduled, while one due at 23:59 yesterday is delayed.
 */
export const isDelayed = (context: Context) => lt(due, startOfToday(context))
const isScheduled = (context: Context) => gte(due, startOfToday(context))

const withPeople = record(calls, {
  customer: one('customer_id', () => shortCustomer),
  is_of_others: outside(calls, changeableCalls),
  // No single column holds the member who must act, so `one` gets made-up rows that carry him as
  // `id`: the assigned member, or the representative if nobody is assigned.
  member: (context, rows: CallRow[]) =>
    one('id', () => shortMember)(
      context,
      rows.map(call => ({ id: call.assigned_member_id ?? call.representative_id })),
    ),
})

const entriesOf = async (context: Context, rows: CallRow[]) =>
  (await withPeople.complete(context, rows)).map((call, index) => {
    const { id, model_name, is_visit, action_type, wait_listed, customer_id, customer, result, notes, is_of_others } =
      call
    // The date is taken from the row with the same index, so `complete` has to keep the order of
    // the rows. It is not null, because the condition of every list here compares it with a date.
    // A new list must do so too.
    const date = rows[index].open_follow_up_at!
    return {
      id,
      date,
      ends_at: new Date(date.getTime() + slotLength),
      is_delayed: date < startOfToday(context),
      title: customer!.company_name,
      representative: call.member!,
      dateable: {
        id,
        model_name,
        is_visit,
        action_type,
        wait_listed,
        customer_id,
        customer: customer!,
        result,
        notes,
        is_of_others,
      },
    }
  })

/** A follow-up from a call. */
export type CrmDatedAction = Sent<Awaited<ReturnType<typeof entriesOf>>[number]>

interface Described extends Access {
  where(context: Context): SQL | undefined
  order: SQL[]
  perPage?: number
}

const followUpList = (path: string, { where, order, perPage, ...access }: Described) =>
  get(
    path,
    async context => {
      const { query, db } = context
      const found = and(
        where(context),
        byAskedMembers(context, followUpMember, seeingAllCalls),
        withinFilters(context, calls),
        byCompanyName(query.title),
        equals(calls.result, query.call_result),
        equals(calls.is_visit, query.is_visit),
        equals(calls.wait_listed, query.wait_listed),
      )
      const page = paging(context, perPage)
      const rows = await db
        .select()
        .from(calls)
        .where(found)
        .orderBy(...order)
        .limit(page.per_page)
        .offset(page.offset)
      // The total uses the same condition as the page. If a filter were added to only one of them,
      // the number of pages would no longer fit the rows.
      return paged(await entriesOf(context, rows), await countRows(context, calls, found), page)
    },
    access,
  )

/**
 * The id decides between equal dates. Without it, such rows could change places between two
 * requests, and a reader would see one twice and miss another.
 */
const soonestFirst = [asc(due), asc(calls.id)]

/** The lists `scheduled-<name>` and `delayed-<name>` of open follow-ups. `only` limits them. */
export const followUpLists = (name: string, only?: SQL, access?: Access) => {
  const asked = (context: Context) => and(only, during(due, context.query.date_range, context))
  return [
    followUpList(`modules/crm/scheduled-${name}`, {
      ...access,
      where: context => and(isScheduled(context), asked(context)),
      order: soonestFirst,
    }),
    // The latest delay comes first, because that follow-up can most easily still be done.
    followUpList(`modules/crm/delayed-${name}`, {
      ...access,
      where: context => and(isDelayed(context), asked(context)),
      order: [desc(due), desc(calls.id)],
    }),
  ]
}

/** The range of a calendar ends at midnight, when the next range begins. */
const inCalendar = (context: Context) => {
  const { state, date_range } = context.query
  // The flag is true for the second entry, which marks it as the end of the range. If that entry
  // is missing, the range stays open; without a first one it begins in 1970.
  const [from, to] = asList(date_range).map((border, index) => asBorder(border, context, index > 0))
  const ofState = state === 'delayed' ? isDelayed(context) : state === 'upcoming' ? isScheduled(context) : undefined
  return and(gte(due, from ?? new Date(0)), to && lt(due, to), ofState)
}

export default [
  ...followUpLists('actions'),
  followUpList('modules/crm/dated-actions', { where: inCalendar, order: soonestFirst, perPage: 200 }),
]
