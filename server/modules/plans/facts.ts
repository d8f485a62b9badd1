import { sql } from 'drizzle-orm'
import { fact, factDates } from '../../core/facts'
import type { ReportScope } from '../../core/report-scope'
import { customerDimensions, ofCustomer, ofTags } from '../customers'
import { customers } from '../customers/tables'
import { actionPlans, actionPlanSlots as slots, visitStandards } from './tables'

/** A day that has passed stays with the member who had planned it, also when the customer goes to another one. */
export const visitingMember = sql`coalesce(${slots.member_id}, ${actionPlans.member_id})`

/**
 * One row for each planned day. `visited` is 1 or 0, so coverage is its sum times 100 divided by the number of rows.
 */
export const plannedVisits = (scope: ReportScope) =>
  fact(
    'planned_visits',
    {
      slot_id: slots.id,
      plan_id: slots.plan_id,
      member_id: visitingMember,
      customer_id: actionPlans.customer_id,
      call_id: slots.call_id,
      starts_at: slots.starts_at,
      visited: sql`(${slots.call_id} is not null)::int`,
      visit_standard: sql`coalesce(${visitStandards.visit_standard}, 0)`,
      ...factDates(scope, slots.planned_on),
      ...customerDimensions,
    },
    sql`${slots}
      join ${actionPlans} on ${actionPlans.id} = ${slots.plan_id}
      join ${customers} on ${customers.id} = ${actionPlans.customer_id}
      left join ${visitStandards} on ${visitStandards.name} = ${customers.class}
      where ${scope.member(visitingMember)} and ${scope.during(slots.planned_on)}
        and ${scope.filtered(customers)} and ${ofCustomer(scope)} and ${scope.chosen(customers.class, 'class')}
        and ${ofTags(scope, { customer_id: customers.id, call_id: slots.call_id })}`,
  )
