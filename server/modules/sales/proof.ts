import { sql } from 'drizzle-orm'
import { defineProof } from '../../testing/proof'

export default defineProof({
  // An order owes nothing yet; what is paid on it is the customer's until its invoice takes it over.
  owed: sql`
    select customer_id, part.currency, -amount as amount from scheduled_payments part
    join sales_orders on sales_orders.id = order_id where status = 'completed' and part.invoice_id is null`,
})
