import { sql, type SQL } from 'drizzle-orm'
import { bookingsOfUnits } from '../real-estates'
import { boughtOf } from '../sales'
import { contracts, contractUnits } from './tables'

/**
 * How many of which unit are reserved for whom. A down payment reserves one, until its customer has bought one: each
 * purchase ends one earlier reservation of its unit. What he had before, or rents, ends none. A purchase by the given order
 * does not count.
 *
 * The events are added up backwards. The highest sum is what is open after the last one.
 */
const open = (which: SQL, order?: number) => sql`
  with reserved as materialized (
    select booked.unit_id, paper.customer_id, paper.created_at as at
    from ${contractUnits} booked join ${contracts} paper on paper.id = booked.contract_id
    where paper.type = 'real_estate_down_payment' and ${which}
  )
  select unit_id, greatest(max(open), 0) as quantity from (
    select unit_id, customer_id, sum(change) over (partition by unit_id, customer_id order by at desc, change) as open
    from (
      select unit_id, customer_id, at, 1 as change from reserved
      union all
      select unit_id, customer_id, bought.at, -quantity from (select distinct unit_id, customer_id from reserved) hopeful,
        lateral (${boughtOf(sql`hopeful.unit_id`, sql`hopeful.customer_id`, order)}) bought
    ) events
  ) since group by unit_id, customer_id`

bookingsOfUnits.provide({
  quantity: (_context, unit, { id, customer_id } = {}) =>
    sql`(select coalesce(sum(quantity), 0) from (${open(sql`booked.unit_id = ${unit} and paper.customer_id <> ${customer_id ?? 0}`, id)}) open)`,
  totals: () => sql`select unit_id, sum(quantity) as quantity from (${open(sql`true`)}) open group by 1`,
})
