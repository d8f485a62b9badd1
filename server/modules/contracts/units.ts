import { sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { bookingsOfUnits } from '../real-estates'
import { hasTakenUnit } from '../sales'
import { contracts, contractUnits } from './tables'

/** A down payment reserves a unit until its customer has bought it, by another order than the given one. */
const open = (context: Context, order?: number) => sql`${contractUnits} booked
  join ${contracts} paper on paper.id = booked.contract_id
  where paper.type = 'real_estate_down_payment'
    and not ${hasTakenUnit(context, sql`paper.customer_id`, sql`booked.unit_id`, sql`paper.created_at`, order)}`

bookingsOfUnits.provide({
  quantity: (context, unit, { id, customer_id } = {}) =>
    sql`(select count(*) from ${open(context, id)} and booked.unit_id = ${unit} and paper.customer_id <> ${customer_id ?? 0})`,
  totals: context => sql`select booked.unit_id, count(*) as quantity from ${open(context)} group by 1`,
})
