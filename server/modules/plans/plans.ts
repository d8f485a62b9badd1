/*
 * Serves action plans: reading, deleting and approving them, the customers of a month with their
 * plans, and the planned days of a month for calendars. Both lists take their month from
 * `askedMonth` and their customer filters from `askedCustomers`, so the same query means the same
 * in either. Access goes by the member of a plan. An approval is stored on the plan, but it
 * freezes the plan only while the company's setting is on, which `isFrozen` decides.
 */
import { groupsOf } from '@contract/groups'
import { isTruthy } from '@contract/values'
import { and, asc, eq, inArray, or, sql } from 'drizzle-orm'
import { keysToSeeAll, type Purpose } from '../../core/access'
import { done, paged, paging } from '../../core/answers'
import { among } from '../../core/columns'
import type { Caller, Context } from '../../core/context'
import { jsonRowsOf } from '../../core/database'
import { today } from '../../core/dates'
import { get, put } from '../../core/endpoint'
import { asMonth } from '../../core/periods'
import { dealt, idsOf } from '../../core/record'
import { Refusal } from '../../core/refusal'
import { equals, matches, resource } from '../../core/resource'
import { updateRow } from '../../core/rows'
import { plainOf } from '../../core/search'
import { defineApproval } from '../approvals/agreement'
import { ownCustomers } from '../customers'
import { customers } from '../customers/tables'
import { settingValue } from '../settings/values'
import { byAskedMembers, byChosenMembers, byLedMembers, withinFilters } from '../team/access'
import { memberName } from '../team/member-name'
import { visitingMember } from './facts'
import { planRecord, visitedCustomer } from './record'
import { actionPlans, actionPlanSlots, type PlanRow } from './tables'
import { texts } from './texts'

export const plansPath = 'modules/crm/action-plans'

/** Plans of members whom the caller leads. */
export const visiblePlans = (caller: Caller, purpose: Purpose = 'view') =>
  byLedMembers(caller, actionPlans.member_id, keysToSeeAll('crm', purpose))

const askedPlans = (context: Context) => byAskedMembers(context, actionPlans.member_id, keysToSeeAll('crm'))

/**
 * Without fields, post or put, a plan cannot be written through the resource. Deleting one's own
 * plan and that of another member take different keys; with only the first, a leader gets 403 for
 * a plan that he can read.
 */
export const plans = resource(plansPath, planRecord, {
  methods: ['get', 'delete'],
  fields: [],
  member: 'member_id',
  rights: { delete: { own: 'crm_delete_action_plans', all: 'crm_delete_action_plans_all' } },
})

/** While a company approves plans, an approved one is frozen. */
export const isFrozen = async (context: Context, { approval_member_id }: Pick<PlanRow, 'approval_member_id'>) =>
  Boolean(approval_member_id) && isTruthy(await settingValue(context, 'crm', 'enable_action_plans_approval'))

defineApproval(actionPlans, {
  agreed: ['customer_id', 'period_date', 'member_id'],
  own: ({ member_id }) => [member_id],
  byRight: {
    // Asks `isFrozen` and not just for a stored approver, so an approval has no effect while the
    // setting is off and takes effect once it is turned on.
    isApproved: (plan, context) => isFrozen(context, plan),
    withdrawn: { approval_member_id: null },
    // Only those who lead its member reach the plan of another.
    may: () => true,
  },
})

/** The first approval stays. Nobody approves his own plan, except the owner. */
const approve = async (context: Context) => {
  // A plan out of the caller's reach ends here with 404, so the 403 below is met only by the
  // plan's own member.
  const before = await plans.row(context, context.params.id, 'update')
  if (before.member_id === context.member!.id && !context.member!.is_owner) throw new Refusal(403, texts.own_plan)
  const approval_member_id = before.approval_member_id ?? context.member!.id
  return done(context, 'updated', await updateRow(context, planRecord, before, { approval_member_id }))
}

/**
 * Gives the first day of the month, as `period_date` stores it: '2026-05-01' for a moment on 14
 * May. Without a usable month in the query it is the current one.
 */
const askedMonth = (context: Context) => (asMonth(context.query.month, context) ?? asMonth(today(context), context)!)[0]

const askedCustomers = (context: Context) => {
  const { customer_id, area_id, class: classes, search } = context.query
  return and(
    equals(customers.id, customer_id),
    equals(customers.area_id, area_id),
    equals(customers.class, classes),
    matches([customers.company_name], search),
    withinFilters(context, customers),
  )
}

/** The customers whom the requested members look after or should visit, each with his plan for the month. */
const customersWithPlans = async (context: Context) => {
  const { db, query } = context
  const period_date = askedMonth(context)
  const ofMonth = eq(actionPlans.period_date, period_date)
  // Also finds customers whom someone else looks after, as long as an asked member has a plan for
  // them in that month.
  const planned = inArray(
    customers.id,
    db
      .select({ id: actionPlans.customer_id })
      .from(actionPlans)
      .where(and(ofMonth, askedPlans(context))),
  )
  const ofAskedMembers = byChosenMembers(context, customers.member_id)
  const lookedAfter = and(ownCustomers(context, 'view'), ofAskedMembers)
  // `or` drops undefined operands. When nothing limits the members, `lookedAfter` is undefined,
  // and `or(undefined, planned)` would shrink to `planned`, hiding the customers without a plan.
  // The check before it leaves the list unlimited instead.
  const where = and(
    askedCustomers(context),
    isTruthy(query.only_plans) ? planned : lookedAfter && or(lookedAfter, planned),
  )

  // The id settles the order of equal names. Without it a customer could appear on two pages or on
  // none.
  const page = paging(context)
  const rows = await db
    .select()
    .from(customers)
    .where(where)
    .orderBy(plainOf(customers.company_name), asc(customers.id))
    .limit(page.per_page)
    .offset(page.offset)
  // Takes all plans that the caller may see, not only those of the asked members, so a customer
  // listed for one member can show the plan of a colleague.
  const theirs = and(ofMonth, among(actionPlans.customer_id, idsOf(rows)), visiblePlans(context))
  const found = dealt(
    rows,
    (await planRecord.select(context, theirs)).map(plan => [plan.customer_id, plan]),
  )
  // `found` has one list for each row in the order of `rows`, empty for a customer without a plan.
  // Joining by index holds only while `complete` keeps that order.
  const data = (await visitedCustomer.complete(context, rows)).map((row, index) => ({ ...row, plans: found[index] }))
  // Counts with the condition of the page query, so the total fits the pages. `period_date` tells
  // which month was used when none was asked for.
  return paged(data, await db.$count(customers, where), page, { period_date })
}

/**
 * A planned day outside its plan. A month of many members has a hundred thousand of them, so it contains only what the
 * calendars need.
 */
export interface PlannedVisit {
  id: number
  plan_id: number
  day: number
  planned_on: string
  /**
   * Null for a day planned without a time. Such days come after the timed ones, as Postgres sorts
   * nulls last.
   */
  starts_at: string | null
  call_id: number | null
  customer: { id: number; company_name: string }
  plan_period_date: string
  /**
   * Comes from `visitingMember`: after a handover, a past day names the former member while the
   * plan belongs to the new one.
   */
  plan_member: { id: number; name: string }
  /**
   * Filled also while the setting is off, so by itself it does not mean that the plan is frozen.
   */
  plan_approval_member_id: number | null
}

/** Sorted by day, and within a day by time. */
const monthlySlots = async (context: Context) => {
  const ofMonth = eq(actionPlans.period_date, askedMonth(context))
  const visits = await jsonRowsOf<PlannedVisit>(
    context.db,
    sql`select ${actionPlanSlots.id}, plan_id, day, planned_on, starts_at, call_id,
      json_build_object('id', ${customers.id}, 'company_name', company_name) as customer,
      period_date as plan_period_date, approval_member_id as plan_approval_member_id,
      json_build_object('id', ${visitingMember}, 'name', ${memberName(visitingMember)}) as plan_member
    from ${actionPlanSlots} join ${actionPlans} on ${actionPlans.id} = plan_id
      join ${customers} on ${customers.id} = customer_id
    where ${and(ofMonth, askedPlans(context), askedCustomers(context))}
    order by day, starts_at, ${actionPlanSlots.id}`,
  )
  // Keyed by the days that have visits: those of 5 May are under '5', and an empty month gives
  // `{}`.
  return { data: Object.fromEntries(groupsOf(visits, ({ day }) => day)) }
}

export default [
  ...plans,
  put(`${plansPath}/{id}/approve`, approve, { for: 'person' }),
  get(`${plansPath}/customers`, customersWithPlans),
  get(`${plansPath}/monthly-slots`, monthlySlots),
]
