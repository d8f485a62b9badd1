/*
 * States what must hold for stored attendance data, as queries that select the rows breaking a
 * rule, and names report addresses with their parameters.
 */
import { sql } from 'drizzle-orm'
import { defineProof, monthAgo, none, since } from '../../testing/proof'

/**
 * Leaving at 17:00 and coming again at 17:00 is no overlap. An attendance without a checkout never
 * counts as the earlier one, since comparing with null yields no match.
 */
export default defineProof({
  invariants: {
    'nobody is at work twice at the same time': none(sql`
      select earlier.id from attendances earlier join attendances later
        on later.employee_id = earlier.employee_id and later.id <> earlier.id and later.checkin_at >= earlier.checkin_at
      where earlier.checkout_at > later.checkin_at`),
    'a penalty for lateness lies in a lateness of its employee': none(sql`
      select penalty.id from attendance_penalties penalty join attendances on attendances.id = attendance_id
      where attendances.employee_id <> penalty.employee_id or attendances.day <> penalty.day or checkin_delay_minutes = 0`),
  },
  openings: [
    [/reports\/employee-performance/, `employee_id=1&${since(monthAgo)}`],
    [/reports\/employee-overtime/, `month=${monthAgo}`],
  ],
})
