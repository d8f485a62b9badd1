/*
 * Sets up the endpoints for overheads, bills, production lines and their targets. Checks lay the
 * sent values over the stored row where a rule concerns the whole record, so a partial update is
 * judged by its result. Two things reach beyond the tables: a new overhead gets its accounts, and
 * a locked bill resists changes and removal.
 */
import { modelClass } from '@contract/models'
import { longestTitle } from '@contract/production'
import { and, desc, eq, gte, lte } from 'drizzle-orm'
import { asMonths } from '../../core/periods'
import { asId } from '../../core/query'
import { faultsOfNegatives, notFound, Refusal, type FieldErrors } from '../../core/refusal'
import { during, equals, resource } from '../../core/resource'
import type { Context } from '../../core/context'
import { defineAccountOwner, openAccounts } from '../books'
import { faultOfGood } from './goods'
import { bomMaterials, bomOverheads, bomRecord, lineRecord, overheadRecord, targetItems, targetRecord } from './record'
import { boms, lines, overheads, targets } from './tables'
import { texts } from './texts'

export const path = 'modules/prod'

/**
 * A title of spaces counts as missing. The length is measured with outer spaces included, and a
 * title of exactly longestTitle characters passes.
 */
export const faultOfTitle = (title: string | null | undefined, field = 'name'): FieldErrors =>
  !title?.trim() ? { [field]: 'required' } : title.length > longestTitle ? { [field]: 'too_long' } : {}

const overheadResource = resource(`${path}/overheads`, overheadRecord, {
  fields: ['name', 'active', 'unit', 'unit_cost'],
  search: ['name'],
  filters: ['active'],
  rights: { create: 'admin', update: 'admin', delete: 'admin' },
  // The name is required, so the stored one fills in when it is not sent. The cost only needs a
  // check when it is sent.
  check: (_context, values, before) => ({
    ...faultOfTitle({ ...before, ...values }.name),
    ...faultsOfNegatives(values, ['unit_cost']),
  }),
  // Accounts are opened on creation only, when there is no earlier row. Completing a receipt
  // credits the standard account of each overhead charged.
  async saved(context, { id }, _body, before) {
    if (!before) await openAccounts(context, modelClass.prodOverhead, [id])
  },
})

// The overheads that orders pay are credited to the first account. Accountants book the real expenses on the second.
defineAccountOwner(
  overheads,
  'productionOverheads',
  ({ name }, purpose) =>
    purpose === 'standard'
      ? { name: { en: `${name}, standard cost`, ar: `${name}، تكلفة معيارية` } }
      : { name: { en: `${name}, actual cost`, ar: `${name}، تكلفة فعلية` } },
  ['standard', 'actual'],
)

/**
 * Pass the stored row, not the sent values. Otherwise a user could send an empty locked_at and so
 * unlock the bill without the right.
 */
const mustBeOpen = (context: Context, { locked_at }: { locked_at: Date | null }) => {
  if (locked_at && !context.can('prod_modify_locked_boms')) throw new Refusal(403, texts.locked)
}

/**
 * As locked_at is an ordinary field, whoever may update an open bill can lock it, but needs
 * prod_modify_locked_boms to open it again.
 */
const bomResource = resource(`${path}/boms`, bomRecord, {
  fields: ['name', 'good_id', 'locked_at'],
  lines: { items: bomMaterials, overheads: bomOverheads },
  search: ['name'],
  filters: ['id', 'good_id'],
  where: { date_range: (range, context) => during(boms.created_at, range, context) },
  rights: {
    view: 'prod_view_boms',
    create: 'prod_create_boms',
    update: 'prod_update_boms',
    delete: 'prod_delete_boms',
  },
  // Later entries replace earlier ones for good_id. If a bill for good 5 is changed to good 8 and
  // lists 8 as a material, the user sees own_material and not good_stands.
  async check(context, values, before, { items }) {
    if (before) mustBeOpen(context, before)
    const { name, good_id } = { ...before, ...values }
    return {
      ...faultOfTitle(name),
      ...(await faultOfGood(context, good_id, 'good_id')),
      ...(before && good_id !== before.good_id && { good_id: texts.good_stands }),
      // The error is shown at the good, because the sections with the lines may be closed.
      ...(items.some(({ item_id }) => item_id === good_id) && { good_id: texts.own_material }),
    }
  },
  // The right to delete bills is not enough for a locked one, so the lock is tested before the row
  // goes.
  async remove(context, row) {
    mustBeOpen(context, row)
    await context.db.delete(boms).where(eq(boms.id, row.id))
  },
})

const lineResource = resource(`${path}/lines`, lineRecord, {
  // Whoever reviews the quality of production needs them too, in the form of an order.
  readIn: 'quality',
  fields: ['name', 'active', 'warehouse_id'],
  search: ['name'],
  filters: ['id', 'active'],
  where: { date_range: (range, context) => during(lines.created_at, range, context) },
  rights: { create: 'prod_create_lines', update: 'prod_update_lines', delete: 'prod_delete_lines' },
  check: (_context, values, before) => faultOfTitle({ ...before, ...values }.name),
})

/**
 * Turns 2024-03-15 into 2024-03. Such texts sort like dates, so they can be compared directly.
 */
const monthOf = (day: string) => day.slice(0, 7)

const targetResource = resource(`${path}/lines/{line}/targets`, targetRecord, {
  fields: ['start_date', 'end_date'],
  lines: { items: targetItems },
  // The path contains the line that is chosen in the form. When the form is saved, the target moves to that line.
  scope(context, purpose) {
    const line = asId(context.params.line)
    if (!line) throw notFound()
    return purpose === 'view' ? equals(targets.line_id, line) : undefined
  },
  where: {
    // Finds targets that overlap the range, not only those inside it: a target from February to
    // April is found for a range in March.
    date_range(range, context) {
      const months = asMonths(range, context)
      return months && and(lte(targets.start_date, months[1]), gte(targets.end_date, months[0]))
    },
  },
  order: [desc(targets.start_date), desc(targets.id)],
  rights: {
    view: 'prod_view_lines',
    create: 'prod_update_lines',
    update: 'prod_update_lines',
    delete: 'prod_update_lines',
  },
  // The line is not among the fields, so it is taken from the path on saving.
  complete({ params }, values) {
    values.line_id = asId(params.line)
  },
  // Only months count, so a target may start and end in the same month. The forecast of expected
  // goods divides by the number of months, end - start + 1, which this rule keeps at 1 or more.
  check(_context, values, before): FieldErrors {
    const { start_date, end_date } = { ...before, ...values }
    return monthOf(end_date!) < monthOf(start_date!) ? { end_date: 'before_start' } : {}
  },
})

export default [...overheadResource, ...bomResource, ...lineResource, ...targetResource]
