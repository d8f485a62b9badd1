/*
 * Turns rows of service orders into the records that the API answers. The fields written out here
 * get all rows of a list at once and return one value for each row in the same order, so related
 * data is fetched per list instead of per order. The repair is loaded together with the state of
 * its spare parts, and the type of the repair is then copied from it.
 */
import type { SparePartsStatus } from '@contract/after-sale'
import { modelClass } from '@contract/models'
import { eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { linked, many, one, only, record, type Field, type RecordFrom } from '../../core/record'
import { branchRecord, shortCustomer } from '../customers'
import { handsOverRecords } from '../team/handover'
import { shortMember } from '../team/members'
import { partsStatusOf } from './parts-status'
import { requestLines } from './served-devices'
import { servedItem } from './setup'
import { faults, repairs, requestFaults, serviceRequests, type RequestRow } from './tables'

// How the API shows a service order.

type Repair = Pick<
  typeof repairs.$inferSelect,
  'id' | 'service_id' | 'repair_type' | 'repaired_at' | 'distance' | 'created_at'
> & { spare_items_status: SparePartsStatus | null }

const repairOf: Field<Repair | null> = async (context, rows: RequestRow[]) => {
  const done = await many(
    () => only(record(repairs), ['id', 'service_id', 'repair_type', 'repaired_at', 'distance', 'created_at']),
    'service_id',
  )(context, rows)
  // The states of the spare parts are asked for only if at least one of the orders has a repair.
  const statuses = done.some(own => own.length)
    ? await partsStatusOf(
        context,
        rows.map(({ id }) => id),
      )
    : new Map<number, SparePartsStatus>()
  // Lists and rows are matched by their place. An order shows the first repair found for it, or
  // null without one; a repair that has no entry in the map gets a null status.
  return done.map(([repair], place) =>
    repair ? { ...repair, spare_items_status: statuses.get(rows[place].id) ?? null } : null,
  )
}

/** A service order as lists answer it. A single one is answered with its contract, too. */
export const requestRecord = record(serviceRequests, {
  serviceable_type: (_: Context, rows: RequestRow[]) => rows.map(() => modelClass.customer),
  serviceable: one('serviceable_id', () => shortCustomer),
  customer_branch: one('customer_branch_id', () => branchRecord),
  creator: one('member_id', () => shortMember),
  representative: one('representative_id', () => shortMember),
  faults: linked(requestFaults, 'request_id', 'fault_id', () => record(faults)),
  devices: requestLines.field({ item: one('item_id', () => servedItem) }),
  repair: repairOf,
  // Reads the repair that is already in the records, so it needs no query of its own.
  repair_type: (_context, _rows, records: { repair: Repair | null }[]) =>
    records.map(({ repair }) => repair?.repair_type ?? null),
})

handsOverRecords(requestRecord, 'representative_id', () => eq(serviceRequests.repaired, false))

export type AfsServiceRequest = RecordFrom<typeof requestRecord>
export type AfsReading = AfsServiceRequest['devices'][number]['consumption_costs'][number]
