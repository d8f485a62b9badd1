import type { SparePartsStatus } from '@contract/after-sale'
import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { rowsOf } from '../../core/database'
import { stockLines, stockTransactions } from '../stock/tables'
import { repairs, spareParts } from './tables'

// How far the spare parts of a repair are.

/** The notes of the warehouses that hand out the parts of a repair. */
const notes = sql`reference_type = ${modelClass.afsServiceRequest} and reference_id = ${repairs.service_id}`

/** A table `(service_id, status)` with the status of the spare parts of each repair. Repairs without parts have no row. */
export const partsStatuses = (where = sql`true`) => sql`(
  select ${repairs.service_id}, case
    when exists (select from ${spareParts} where repair_id = ${repairs.id} and not is_confirmed) then 'pending'
    when exists (select from ${stockTransactions} where ${notes} and state = 'pending') then 'ordered'
    when not exists (
      select from ${spareParts} part where repair_id = ${repairs.id} group by item_id having sum(quantity) > coalesce((
        select sum(line.quantity) from ${stockLines} line join ${stockTransactions} note on note.id = transaction_id
        where ${notes} and state = 'completed' and line.item_id = part.item_id), 0)
    ) then 'received'
    when last_note_id is not null and not exists (
      select from ${stockTransactions} where id = last_note_id and state <> 'canceled') then 'denied'
    else 'confirmed' end as status
  from ${repairs} where ${where} and exists (select from ${spareParts} where repair_id = ${repairs.id}))`

/** The status of the spare parts, by the id of the service order. */
export const partsStatusOf = async ({ db }: Context, services: number[]) => {
  const found = await rowsOf(
    db,
    sql<{
      service_id: number
      status: SparePartsStatus
    }>`select * from ${partsStatuses(among(repairs.service_id, services))} statuses`,
  )
  return new Map(found.map(({ service_id, status }) => [service_id, status]))
}
