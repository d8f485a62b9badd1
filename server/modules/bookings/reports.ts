/*
 * Produces the overview report with one grouped query: a row of counts and sums for each
 * reservation status. The scope limits it to the company, the chosen filters and the period in
 * which reservations begin.
 */
import type { ReservationStatus } from '@contract/bookings'
import { sql } from 'drizzle-orm'
import { figures } from '../../core/report'
import { path } from './catalog'
import { reservations } from './tables'

/**
 * These names must match the aliases in the query, since the type given to `sql` is not compared
 * with the SQL. A status without reservations yields no row.
 */
interface Figures {
  status: ReservationStatus
  total: number
  total_amount: number
  total_adults_male_count: number
  total_adults_female_count: number
  total_children_count: number
}

/** Counts reservations that begin in the period, for the members who have taken them. Amounts are without tax. */
export const overview = figures(
  `${path}/reports/overview`,
  async scope => ({
    reservationStatistics: await scope.keyed(
      sql<Figures>`
        select ${reservations.status}, count(*) as total, sum(${reservations.amount}) as total_amount,
          sum(${reservations.adults_count}) as total_adults_male_count,
          sum(${reservations.adults_female_count}) as total_adults_female_count,
          sum(${reservations.children_count}) as total_children_count
        from ${reservations}
        where ${scope.company(reservations)} and ${scope.filtered(reservations)} and ${scope.during(reservations.starts_at)}
        group by 1`,
      'status',
    ),
  }),
  { can: 'pbs_view_reports' },
)
