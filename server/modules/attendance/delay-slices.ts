/*
 * Keeps the ranges of lateness in minutes, each with its entries of repeats and amounts, and
 * serves them as a resource. Changes pass through `check`, and the active slices are handed to
 * `keepRule` so that former rules remain known.
 */
import type { DelaySlice } from '@contract/attendance'
import { asc, eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { linesOf } from '../../core/lines'
import { only, record, type RecordFrom } from '../../core/record'
import { faultsOfNegatives, type FieldErrors } from '../../core/refusal'
import { resource } from '../../core/resource'
import { hrPath } from '../people'
import { keepRule, ruleNames } from './former-rules'
import { delaySliceEntries, delaySlices } from './tables'

const entries = linesOf(delaySliceEntries, 'slice_id', {
  fields: ['repeats', 'amount'],
  required: true,
  check: (_context, line) => faultsOfNegatives(line, ['repeats', 'amount']),
})

const sliceRecord = record(delaySlices, { entries: entries.field() })
export type HrDelaySlice = RecordFrom<typeof sliceRecord>

export const shortSlice = only(record(delaySlices), ['id', 'name'])

/** The slices that are used to grade lateness today. */
export const activeSlices = async (context: Context): Promise<DelaySlice[]> =>
  (await sliceRecord.select(context, eq(delaySlices.active, true), [asc(delaySlices.id)])).map(
    ({ id, minutes_from, minutes_to, entries: steps }) => ({
      id,
      minutes_from,
      minutes_to,
      entries: steps.map(({ repeats, amount }) => ({ repeats, amount })),
    }),
  )

const keepFormer = async (context: Context) => keepRule(context, ruleNames.delays, await activeSlices(context))

const right = 'hr_view_delay_slices'

export default resource(`${hrPath}/delay-slices`, sliceRecord, {
  fields: ['name', 'minutes_from', 'minutes_to', 'active'],
  lines: { entries },
  rights: { view: right, create: right, update: right, delete: right },
  complete: keepFormer,
  // An update may carry a single field, so it is laid over the stored row and the pair is tested
  // as a whole. 5 to 15 passes and 15 to 5 is refused; 1 to 1 gets past the first two tests but
  // fails the last, while 2 to 2 is allowed.
  check(_context, values, before): FieldErrors | undefined {
    const { minutes_from, minutes_to } = { ...before, ...values } as typeof delaySlices.$inferSelect
    if (minutes_from < 1) return { minutes_from: 'above_zero' }
    if (minutes_to < minutes_from) return { minutes_to: 'before_start' }
    if (minutes_to < 2) return { minutes_to: 'wrong' }
  },
  // The active slices must be kept before the delete, or the removed one would be absent from
  // them.
  async remove(context, { id }) {
    await keepFormer(context)
    await context.db.delete(delaySlices).where(eq(delaySlices.id, id))
  },
})
