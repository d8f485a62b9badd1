import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { defineProof, none } from '../../testing/proof'

export default defineProof({
  invariants: {
    'no invoice for maintenance has moved goods, nor has its return': none(sql`
      select invoices.id from invoices join stock_transactions note
        on reference_type = ${modelClass.invoice} and note.reference_id = invoices.id and state <> 'canceled'
      where target_type = 'maintenance'`),
    'the notes of a service order move no more than its confirmed parts': none(sql`
      select note.reference_id, item_id, sum(quantity) from stock_transactions note
      join stock_transaction_items line on transaction_id = note.id
      where reference_type = ${modelClass.afsServiceRequest} and state <> 'canceled'
      group by 1, 2 having sum(quantity) > coalesce((
        select sum(part.quantity) from afs_spare_parts part join afs_repairs repair on repair.id = repair_id
        where service_id = note.reference_id and part.item_id = line.item_id and is_confirmed), 0)`),
    'an invoice charges a service order of its own contract': none(sql`
      select invoices.id from invoices join afs_requests on afs_requests.id = service_order_id
      where targetable_type is distinct from ${modelClass.afsServiceContract}
        or (not is_canceled and targetable_id is distinct from contract_id)`),
  },
})
