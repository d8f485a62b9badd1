import { sql } from 'drizzle-orm'
import { defineProof } from '../../testing/proof'

export default defineProof({
  // An order does not count as debt yet. Payments for it are the customer's credit until its invoice takes them over.
  owed: sql`
    select customer_id, part.currency, discount - amount as amount from scheduled_payments part
    join sales_orders on sales_orders.id = order_id where status = 'completed' and part.invoice_id is null
      and method not in ('earned_discount', 'deduction_taxes')`,
})
