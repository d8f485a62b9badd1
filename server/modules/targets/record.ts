/*
 * Shapes targets, their items and the commission schemas for reading. The columns come from the
 * tables, and a target also gets three computed results from progress.ts. These are read for the
 * whole list of rows together and then divided by target.
 */
import type { Context } from '../../core/context'
import { many, one, only, record, type Field, type RecordFrom } from '../../core/record'
import { items } from '../items/tables'
import { shortMember } from '../team/members'
import { progressUnder, type Progress } from './progress'
import { commissions, commissionSchemas, targetItems, targets, type TargetRow } from './tables'

export const commissionRecord = record(commissions)
export const schemaRecord = record(commissionSchemas, { commissions: many(() => commissionRecord, 'schema_id') })

/** Three fields of the same rows use the same result, so it is read once. */
const readings = new WeakMap<TargetRow[], ReturnType<typeof progressUnder>>()

/**
 * Makes the field that returns one part of the progress, with one value for each row in the same
 * order.
 */
const achieved =
  <Name extends keyof Progress>(name: Name): Field<Progress[Name]> =>
  async (context: Context, rows: TargetRow[]) => {
    // The promise is stored before it is awaited, so fields computed at the same time share it
    // too. The key is the array itself: a copy of the rows would be read anew, and the entry can
    // go when the array does.
    if (!readings.has(rows)) readings.set(rows, progressUnder(context, rows))
    const progressOf = await readings.get(rows)!
    // Each row is summed alone, so two targets of one member with a common month both count that
    // month.
    return rows.map(row => progressOf([row])[name])
  }

export const targetRecord = record(targets, {
  representative: one('representative_id', () => shortMember),
  schema: one('schema_id', () => schemaRecord),
  call_count: achieved('call_count'),
  call_sales_amounts: achieved('call_sales_amounts'),
  item_commission: achieved('item_commission'),
})

export const targetItemRecord = record(targetItems, {
  item: one('item_id', () => only(record(items), ['id', 'name', 'code', 'price'])),
})

export type CrmTarget = RecordFrom<typeof targetRecord>
export type CrmTargetItem = RecordFrom<typeof targetItemRecord>
export type CrmTargetCommission = RecordFrom<typeof commissionRecord>
export type CrmTargetCommissionSchema = RecordFrom<typeof schemaRecord>
