import { sql } from 'drizzle-orm'
import { automaticBalance, defineProof, none } from '../../testing/proof'

export default defineProof({
  invariants: {
    'the inventory account is the value of the stock': none(sql`
    select coalesce(sum(value), 0) from stock_movements having coalesce(sum(value), 0) <> ${automaticBalance('inventory')}`),
    'stock is never below zero, and worth nothing at zero': none(sql`
    select * from (
      select id, sum(quantity) over shelf as stock, sum(value) over shelf as value from stock_movements
      window shelf as (partition by item_id, warehouse_id order by day, transaction_id, id)
    ) running where stock < 0 or value < 0 or (stock = 0 and value <> 0)`),
    'a serial number is in one place at most': none(sql`
    select serial from stock_movements, jsonb_array_elements_text(serial_numbers) serial
    group by item_id, serial having sum(sign(quantity)) not in (0, 1)`),
  },
})
