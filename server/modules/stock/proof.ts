/*
 * Declares four rules for the stock tables, each as a query that selects the rows breaking it, so
 * a sound database yields no rows. The queries recompute totals from the movements and compare
 * them with the ledger, with zero or with the returned lines.
 */
import { sql } from 'drizzle-orm'
import { automaticBalance, defineProof, none } from '../../testing/proof'

/**
 * The running sums go by day, so goods received on the 5th cannot cover an issue on the 3rd, even
 * when the final stock is positive.
 */
export default defineProof({
  invariants: {
    'the inventory account is the value of the stock': none(sql`
    select coalesce(sum(value), 0) from stock_movements having coalesce(sum(value), 0) <> ${automaticBalance('inventory')}`),
    'stock is never below zero, and worth nothing at zero': none(sql`
    select * from (
      select id, sum(quantity) over shelf as stock, sum(value) over shelf as value from stock_movements
      window shelf as (partition by item_id, warehouse_id order by day, transaction_id, id)
    ) running where stock < 0 or value < 0 or (stock = 0 and value <> 0)`),
    'no more has come back of a delivery than has left by it': none(sql`
    select origin_id, line.item_id from stock_transaction_items line
    join stock_transactions note on note.id = transaction_id and note.state <> 'canceled'
    where origin_id is not null group by 1, 2 having sum(line.quantity) > (
      select -sum(quantity) from stock_movements left_by
      where left_by.transaction_id = origin_id and left_by.item_id = line.item_id)`),
    'a serial number is in one place at most': none(sql`
    select serial from stock_movements, jsonb_array_elements_text(serial_numbers) serial
    group by item_id, serial having sum(sign(quantity)) not in (0, 1)`),
  },
})
