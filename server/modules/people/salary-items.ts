/*
 * Manages the company's salary items and its tax groups, and gives salaries what they need from
 * both. The amounts for the items are kept with an employee or a salary, as an object keyed by
 * item id: readItemsValues builds it for storing, and itemsWithAmounts joins it to the items for
 * display. For tax, taxOn chooses a group by the yearly base and passes its slices to monthlyTax.
 */
import type { PermissionKey } from '@contract/apps'
import { faultySlice, monthlyTax } from '@contract/salaries'
import { roundMoney } from '@contract/money'
import { desc, eq, lte } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { linesOf } from '../../core/lines'
import { asNumber, asObject } from '../../core/query'
import { record, type Field, type RecordFrom } from '../../core/record'
import { invalid } from '../../core/refusal'
import { matches, resource } from '../../core/resource'
import { baseCurrency } from '../common/exchange-rates'
import { hrPath } from './organization'
import { salaryItems, taxGroups, taxSlices, type SalaryItemsValues } from './tables'
import { texts } from './texts'

const itemRecord = record(salaryItems)
export type HrSalaryItem = RecordFrom<typeof itemRecord>

/** The company's salary items, each with the amount that an employee or a salary has for it. */
export const itemsWithAmounts =
  (key: PermissionKey): Field<(typeof salaryItems.$inferSelect & { pivot: { item_id: number; amount: number } })[]> =>
  async (context, rows: { salary_items_values: SalaryItemsValues }[]) => {
    // Without the right no items are loaded, so each row ends up with an empty list.
    const items = context.can(key) ? await context.db.select().from(salaryItems).orderBy(salaryItems.id) : []
    return rows.map(({ salary_items_values: values }) =>
      items
        .filter(({ id }) => id in values)
        .map(item => ({ ...item, pivot: { item_id: item.id, amount: values[item.id] } })),
    )
  }

/** The amounts in the form in which they are stored. Amounts of deleted items are removed. */
export const readItemsValues = async (context: Context, sent: unknown): Promise<SalaryItemsValues> => {
  const currency = await baseCurrency(context)
  const given = asObject(sent)
  const known = await context.db.select({ id: salaryItems.id }).from(salaryItems)
  return Object.fromEntries(
    known.flatMap(({ id }) => {
      // Null and an empty text mean that the item has no amount, and it is left out. A 0 is kept
      // as an amount.
      if (!Object.hasOwn(given, id) || given[id] === null || given[id] === '') return []
      const amount = asNumber(given[id])
      // Negative amounts are accepted, but the size must stay below 1e12 in both directions. One
      // wrong amount refuses the whole object.
      if (amount === undefined || Math.abs(amount) >= 1e12) throw invalid({ salary_items_values: 'wrong' })
      return [[id, roundMoney(amount, currency)]]
    }),
  )
}

const slices = linesOf(taxSlices, 'group_id', {
  fields: ['start_amount', 'end_amount', 'percentage'],
  required: true,
  check: (_, { percentage }) => (percentage < 0 || percentage > 100 ? { percentage: 'wrong' } : undefined),
})

const groupRecord = record(taxGroups, { slices: slices.field() })
export type HrSalaryTaxGroup = RecordFrom<typeof groupRecord>

/** The tax for one month, based on somebody's yearly earnings. Undefined if no tax group covers them. */
export const taxOn = async (context: Context, base: number) => {
  // The group with the highest amount that doesn't exceed the base wins. With groups from 0 and
  // from 600000, a base of 500000 takes the first and exactly 600000 the second. Between equal
  // amounts the higher id decides.
  const [group] = await context.db
    .select()
    .from(taxGroups)
    .where(lte(taxGroups.amount, base))
    .orderBy(desc(taxGroups.amount), desc(taxGroups.id))
    .limit(1)
  // A negative base ends here, for instance, because the check below allows no group with a
  // negative amount.
  if (!group) return null
  const held = await context.db.select().from(taxSlices).where(eq(taxSlices.group_id, group.id))
  return monthlyTax(base, held, await baseCurrency(context))
}

/**
 * This one right covers viewing the tax groups as well as changing them.
 */
const seesGroups = 'hr_view_salary_tax_groups'

export default [
  ...resource(`${hrPath}/salary-items`, itemRecord, {
    fields: ['name', 'slug', 'group'],
    search: ['name', 'slug'],
    rights: { create: 'admin', update: 'admin', delete: 'admin' },
  }),
  ...resource(`${hrPath}/salary-tax-groups`, groupRecord, {
    fields: ['amount'],
    lines: { slices },
    where: { search: text => matches([taxGroups.amount], text) },
    rights: { view: seesGroups, create: seesGroups, update: seesGroups, delete: seesGroups },
    check(_context, { amount }, _before, lines) {
      if ((amount ?? 0) < 0) return { amount: 'wrong' }
      const faulty = faultySlice(lines.slices)
      // The result is an index, and 0 is the first slice, hence the comparison with undefined. The
      // error then belongs to a field such as slices.0.start_amount.
      return faulty === undefined ? undefined : { [`slices.${faulty}.start_amount`]: texts.slices_overlap }
    },
  }),
]
