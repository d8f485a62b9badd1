import { sql } from 'drizzle-orm'
import { bookingsOfUnits } from '../real-estates'
import { hasTakenUnit } from '../sales'
import { contracts, contractUnits } from './tables'

/** A down payment books a unit until its customer has bought it. */
bookingsOfUnits.provide({
  quantity: (context, unit) => sql`(select count(*) from ${contractUnits} booked
    join ${contracts} paper on paper.id = booked.contract_id
    where booked.unit_id = ${unit} and paper.type = 'real_estate_down_payment'
      and not ${hasTakenUnit(context, sql`paper.customer_id`, unit, sql`paper.created_at`)})`,
})
