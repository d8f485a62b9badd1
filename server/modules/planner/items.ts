/*
 * Serves plans for items. A plan belongs to one member and one item, and its amounts and rates are
 * kept by month in two further tables. Reading a plan adds the item's present costs and price, the
 * stored rates, and the months up to the requested year. Two further endpoints save a single
 * month: `sentMonth` checks the right and the month, one row is inserted or updated, and
 * `answerItem` completes the plan and raises the event.
 */
import { monthKey, plannedMonths, plannedQuantities, planRateNames, type PlanRate } from '@contract/planner'
import { momentOn } from '@contract/time-zones'
import { and, asc, eq, getTableColumns, lte, sql } from 'drizzle-orm'
import { among } from '../../core/columns'
import { takeTurns, type Context } from '../../core/context'
import { now, today } from '../../core/dates'
import { put } from '../../core/endpoint'
import { raise, type Changes } from '../../core/events'
import { readInput } from '../../core/input'
import { asNumber } from '../../core/query'
import { idsOf, one, record, type AnyRow, type RecordFrom } from '../../core/record'
import { invalid, type FieldErrors } from '../../core/refusal'
import { matches, resource } from '../../core/resource'
import { shortItem } from '../items'
import { items } from '../items/tables'
import { handsOverRecords } from '../team/handover'
import { monthlyRates, plannedAmounts, plannedItems } from './tables'
import { texts } from './texts'

const path = 'modules/opsi/items'

/** A typing error in the year could otherwise create a plan for centuries. */
const isYear = (year: unknown): year is number => Number.isInteger(year) && Number(year) >= 2000 && Number(year) <= 2100

/**
 * A save has its year in the body, and its answer shows the plan up to that year. A year outside
 * the range is no error here: 1999 gives the current year.
 */
const askedYear = (context: Context) => {
  const year = asNumber(context.query.year ?? context.body?.year)
  return isYear(year) ? year : Number(today(context).slice(0, 4))
}

type Entered = { planned_item_id: number; year: number; month: number }

/**
 * Groups the rows once by item and month, so that the records need no query each. An item without
 * rows gets an empty object.
 */
const byItemAndMonth = <R extends Entered>(rows: R[]) => {
  const found = new Map<number, Record<string, R>>()
  for (const row of rows) {
    if (!found.has(row.planned_item_id)) found.set(row.planned_item_id, {})
    found.get(row.planned_item_id)![monthKey(row.year, row.month)] = row
  }
  return (id: number) => found.get(id) ?? {}
}

/** The middle of a month. It is in the same month in every time zone. */
const middleOf = ({ timeZone }: Context, key: string) => {
  // "2026-12" becomes 15 December 2026. `Date.UTC` counts months from 0, hence the subtraction.
  const [year, month] = key.split('-').map(Number)
  return momentOn(new Date(Date.UTC(year, month - 1, 15)).toISOString(), 0, timeZone)
}

const amountsOf = async (context: Context, rows: AnyRow[]) => {
  // Rows of earlier years are loaded as well, because `plannedMonths` gets everything entered up
  // to this year, together with the plan itself.
  const until = askedYear(context)
  const entered = byItemAndMonth(
    await context.db
      .select()
      .from(plannedAmounts)
      .where(and(among(plannedAmounts.planned_item_id, idsOf(rows)), lte(plannedAmounts.year, until))),
  )
  return rows.map(row =>
    Object.fromEntries(
      Object.entries(plannedMonths(row as typeof plannedItems.$inferSelect, entered(row.id), until)).map(
        ([key, amounts]) => [key, { month: middleOf(context, key), ...amounts }],
      ),
    ),
  )
}

/**
 * Unlike the amounts, the rates are not limited by the requested year. Only the three rates are
 * passed on, not the other columns of their rows.
 */
const ratesOf = async ({ db }: Context, rows: AnyRow[]) => {
  const stored = byItemAndMonth(
    await db
      .select()
      .from(monthlyRates)
      .where(among(monthlyRates.planned_item_id, idsOf(rows))),
  )
  return rows.map(row =>
    Object.fromEntries(
      Object.entries(stored(row.id)).map(([key, { purchase_cost, landed_cost, price }]) => [
        key,
        { purchase_cost, landed_cost, price },
      ]),
    ),
  )
}

type PlanRow = typeof plannedItems.$inferSelect
type WithItem = { item: { cost: number | null; avg_cost: number | null; price: number | null } | null }

const plannedItemRecord = record(plannedItems, {
  item: one('item_id', () => shortItem),
  // This and the next two fields read the `item` that has been resolved in the same record, so
  // they depend on that field. Without an item or a value they give 0.
  purchase_cost: (_, _rows, records: WithItem[]) => records.map(({ item }) => item?.cost ?? 0),
  // The item's average cost is what a plan shows as its landed cost.
  landed_cost: (_, _rows, records: WithItem[]) => records.map(({ item }) => item?.avg_cost ?? 0),
  price: (_, _rows, records: WithItem[]) => records.map(({ item }) => item?.price ?? 0),
  rates: ratesOf,
  amounts: amountsOf,
})

handsOverRecords(plannedItemRecord, 'member_id')

export type PlannedItem = RecordFrom<typeof plannedItemRecord>

const rightTo = <Action extends 'view' | 'update' | 'delete'>(action: Action) =>
  ({ own: `opsi_${action}_items`, all: `opsi_${action}_items_all` }) as const

/** A plan has no end. With two for one item, it would be ordered twice. */
const faultOfItem = async (context: Context, values: Partial<PlanRow>, before?: PlanRow): Promise<FieldErrors> => {
  const { item_id } = { ...before, ...values }
  // An update that keeps its item must stop here, or the plan would find itself and be refused.
  if (!item_id || item_id === before?.item_id) return {}
  // The turn has to come before the count. Otherwise two simultaneous requests could both count 0
  // and both plan the item.
  await takeTurns(context, 'planned items')
  const planned = eq(plannedItems.item_id, item_id)
  return (await context.db.$count(plannedItems, planned)) ? { item_id: texts.planned_already } : {}
}

const plan = resource(path, plannedItemRecord, {
  fields: ['item_id', 'start_year', 'opening_planned_amount', 'opening_actual_amount'],
  member: 'member_id',
  rights: {
    view: rightTo('view'),
    create: ['opsi_create_items', 'opsi_create_items_all'],
    update: rightTo('update'),
    delete: rightTo('delete'),
  },
  order: [asc(plannedItems.id)],
  where: {
    search: text => {
      // Name and code belong to the item, not to the plan, hence the subquery. If the text gives
      // no condition, none is added.
      const found = matches([items.name, items.code], text)
      return found && sql`${plannedItems.item_id} in (select id from ${items} where ${found})`
    },
  },
  complete: (context, values, before) => {
    // Whoever creates a plan owns it. An update by somebody else does not change the owner.
    if (!before) values.member_id = context.member!.id
  },
  // Each check lets a value pass that was not sent: `undefined < 0` is false, and so is `null <
  // 0`. The exclamation marks only quiet the compiler.
  check: async (context, values, before) => ({
    ...(await faultOfItem(context, values, before)),
    ...(values.start_year !== undefined && !isYear(values.start_year) && { start_year: 'wrong' }),
    ...(values.opening_planned_amount! < 0 && { opening_planned_amount: 'not_negative' }),
    ...(values.opening_actual_amount! < 0 && { opening_actual_amount: 'not_negative' }),
  }),
})

/** The values for one month, if the caller may change this item. */
const sentMonth = async (context: Context) => {
  const item = await plan.row(context, context.params.id, 'update')
  const [year, month] = [asNumber(context.body.year), asNumber(context.body.month)]
  const isMonth = Number.isInteger(month) && month! >= 1 && month! <= 12
  // Both faults are reported together, so year 1999 with month 13 marks two fields.
  if (!isYear(year) || !isMonth)
    throw invalid({ ...(!isYear(year) && { year: 'wrong' }), ...(!isMonth && { month: 'wrong' }) })
  return { item, at: { planned_item_id: item.id, year, month: month! } }
}

const answerItem = async (context: Context, item: typeof plannedItems.$inferSelect, changes: Changes) => {
  // The item was read before the save, but its amounts and rates are fetched only now. So this
  // must run after the write for the answer to contain the new values.
  const [saved] = await plannedItemRecord.complete(context, [item])
  await raise(context, { name: 'updated', table: plannedItems, record: saved, changes })
  // The answer has no message, because somebody who fills in a whole year would get one for each cell.
  return { data: saved }
}

/** Changes only the amounts that were sent, so that two people can fill in the same month. */
const saveAmounts = async (context: Context) => {
  const { item, at } = await sentMonth(context)
  // Names that are not planned quantities are ignored. If none is left, nothing is written, but
  // the plan is still answered and the event raised.
  const names = plannedQuantities.filter(name => name in context.body)
  const values = await readInput(context, plannedAmounts, names, context.body, { partial: true })
  const target = [plannedAmounts.tenant_id, plannedAmounts.planned_item_id, plannedAmounts.year, plannedAmounts.month]
  if (names.length)
    await context.db
      .insert(plannedAmounts)
      .values({ ...at, ...values })
      .onConflictDoUpdate({ target, set: { ...values, updated_at: now(context) } })
  // The changes are named by month and column, such as "2026-12 sales_planned_amount". The former
  // value is not read, so it is given as undefined.
  const month = monthKey(at.year, at.month)
  return answerItem(
    context,
    item,
    Object.fromEntries(Object.entries(values).map(([name, value]) => [`${month} ${name}`, [undefined, value]])),
  )
}

/** Stores the edited rate. The other rates are sent too, and are used only if the month has none yet. */
const saveRate = async (context: Context) => {
  const { item, at } = await sentMonth(context)
  const key = planRateNames.find(name => name === context.body.key)
  if (!key) throw invalid({ key: 'wrong' })
  const values = (await readInput(context, monthlyRates, planRateNames, context.body)) as Record<
    PlanRate,
    number | null
  >
  // An empty rate passes, because `null < 0` is false. Only the first negative one is reported.
  const below = planRateNames.find(name => values[name]! < 0)
  if (below) throw invalid({ [below]: 'not_negative' })
  const columns = getTableColumns(monthlyRates)
  // For a month that already has a row, `excluded` holds the values just sent. If the price is not
  // the edited rate, a stored 12 stays although 15 was sent, and 15 is taken only where the stored
  // price is null. The edited rate is set directly, so it can also be emptied.
  const kept = Object.fromEntries(
    planRateNames.map(name => [
      name,
      name === key ? values[name] : sql`coalesce(${columns[name]}, excluded.${sql.identifier(name)})`,
    ]),
  )
  const target = [monthlyRates.tenant_id, monthlyRates.planned_item_id, monthlyRates.year, monthlyRates.month]
  await context.db
    .insert(monthlyRates)
    .values({ ...at, ...values })
    .onConflictDoUpdate({ target, set: { ...kept, updated_at: now(context) } })
  return answerItem(context, item, { [`${monthKey(at.year, at.month)} ${key}`]: [undefined, values[key]] })
}

/**
 * Either right opens these endpoints. Whether it covers this particular plan is decided by
 * `plan.row` in `sentMonth`.
 */
const can = Object.values(rightTo('update'))

export default [
  ...plan,
  put(`${path}/{id}/amounts`, saveAmounts, { can }),
  put(`${path}/{id}/rates`, saveRate, { can }),
]
