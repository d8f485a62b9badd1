import type { SparePartsStatus } from '@contract/after-sale'
import { modelClass } from '@contract/models'
import { asc } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { linesOf } from '../../core/lines'
import { linked, many, one, only, record, type Field, type RecordFrom } from '../../core/record'
import { branchRecord, shortCustomer } from '../customers/record'
import { shortMember } from '../team/members'
import { partsStatusOf } from './parts-status'
import { servedItem } from './setup'
import { faults, readings, repairs, requestDevices, requestFaults, serviceRequests, type RequestRow } from './tables'

export const requestLines = linesOf(requestDevices, 'request_id', {
  fields: ['item_id', 'device_unit_codes', 'location_coords'],
  naming: 'item_id',
  check(_context, line, sent) {
    line.device_unit_codes = [...new Set(line.device_unit_codes.map(code => String(code).trim()).filter(Boolean))]
    if (sent.consumption_costs !== undefined) sentReadings.set(line, sent.consumption_costs)
  },
})

/** What came with a device line and is stored beside it. */
export const sentReadings = new WeakMap<object, unknown>()

const readingRecord = record(readings)

type Repair = Pick<
  typeof repairs.$inferSelect,
  'id' | 'service_id' | 'repair_type' | 'repaired_at' | 'distance' | 'created_at'
> & { spare_items_status: SparePartsStatus | null }

const repairOf: Field<Repair | null> = async (context, rows: RequestRow[]) => {
  const done = await many(
    () => only(record(repairs), ['id', 'service_id', 'repair_type', 'repaired_at', 'distance', 'created_at']),
    'service_id',
  )(context, rows)
  const statuses = done.some(own => own.length)
    ? await partsStatusOf(
        context,
        rows.map(({ id }) => id),
      )
    : new Map<number, SparePartsStatus>()
  return done.map(([repair], place) =>
    repair ? { ...repair, spare_items_status: statuses.get(rows[place].id) ?? null } : null,
  )
}

/** As lists have it. A single one tells its contract too. */
export const requestRecord = record(serviceRequests, {
  serviceable_type: (_: Context, rows: RequestRow[]) => rows.map(() => modelClass.customer),
  serviceable: one('serviceable_id', () => shortCustomer),
  customer_branch: one('customer_branch_id', () => branchRecord),
  creator: one('member_id', () => shortMember),
  representative: one('representative_id', () => shortMember),
  faults: linked(requestFaults, 'request_id', 'fault_id', () => record(faults)),
  devices: requestLines.field({
    item: one('item_id', () => servedItem),
    consumption_costs: many(
      () => readingRecord,
      'device_id',
      ({ id }) => [asc(id)],
    ),
  }),
  repair: repairOf,
  repair_type: (_context, _rows, records: { repair: Repair | null }[]) =>
    records.map(({ repair }) => repair?.repair_type ?? null),
})

export type AfsServiceRequest = RecordFrom<typeof requestRecord>
export type AfsReading = RecordFrom<typeof readingRecord>
