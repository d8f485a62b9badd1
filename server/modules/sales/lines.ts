import { appRegistry } from '@contract/apps'
import { extraTaxRates } from '@contract/extra-tax'
import { commissionOn } from '@contract/item-pricing'
import { modelClass } from '@contract/models'
import { roundMoney } from '@contract/money'
import {
  discountOf,
  grossOf,
  isBelowPriceFloor,
  lineFigures,
  lineShares,
  orderTotals,
  type LineEntry,
} from '@contract/sales-orders'
import { exactSum, sumOf, valueCasts } from '@contract/values'
import { and, eq, inArray, notInArray } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { readInput } from '../../core/input'
import { asId, asList, asObject } from '../../core/query'
import { invalid, Refusal, type FieldErrors } from '../../core/refusal'
import { baseCurrency } from '../common/exchange-rates'
import { items } from '../items/tables'
import { settingValue } from '../settings/values'
import { salesOrderCosts, salesOrderItems, salesOrders, type OrderLineRow, type OrderRow } from './tables'
import { texts } from './texts'

const amounts = [
  'currency_price',
  'currency_cost',
  'discount_value',
  'tax_value',
  'unit_capacity',
  'unit_amount',
] as const
const entered = [
  ...amounts,
  'itemizable_type',
  'itemizable_id',
  'name',
  'description',
  'quantity',
  'tax_included',
] as const

export type Line = Pick<OrderLineRow, (typeof entered)[number] | 'item_id'> & { id?: number }
type Item = typeof items.$inferSelect

export const linesOf = ({ db }: Context, order_id: number) =>
  db.select().from(salesOrderItems).where(eq(salesOrderItems.order_id, order_id)).orderBy(salesOrderItems.position)

const itemsOf = async ({ db }: Context, ids: unknown[]) => {
  const known = ids.flatMap(id => asId(id) ?? [])
  const found = known.length ? await db.select().from(items).where(inArray(items.id, known)) : []
  return new Map<number | null | undefined, Item>(found.map(item => [item.id, item]))
}

const costOf = (item: Item, { tenant }: Context) =>
  [appRegistry.WSM.key, appRegistry.Pms.key].some(app => tenant.apps.includes(app))
    ? (item.avg_cost ?? item.cost)
    : item.cost

/** Percent of the catalog's price below which the caller may not sell; 0 for who may. */
const priceFloor = async (context: Context) =>
  !context.member?.is_owner && context.can('common_strict_item_pricing')
    ? Number(await settingValue(context, 'shared', 'item_final_price_limit'))
    : 0

const faultsOf = (line: Line, order: OrderRow) => {
  const errors: FieldErrors = {}
  for (const field of amounts) if (line[field] < 0) errors[field] = texts.negative
  if (!(line.quantity > 0)) errors.quantity = 'above_zero'
  else if (exactSum([discountOf(line, order), -grossOf(line)]) > 0) errors.discount_value = texts.discount_above_line
  return errors
}

const readLine = async (context: Context, order: OrderRow, sent: Record<string, any>, item?: Item, before?: Line) => {
  const ofCatalog = sent.itemizable_type === modelClass.item && sent.itemizable_id
  if (ofCatalog && !item) throw invalid({ itemizable: 'missing_record' })
  const given = { ...sent, name: sent.name || item?.name, unit_amount: sent.currency_unit_amount ?? sent.unit_amount }
  const line = { ...(await readInput(context, salesOrderItems, entered, given)), item_id: item?.id ?? null } as Line
  if (!line.itemizable_id || !line.itemizable_type) Object.assign(line, { itemizable_type: null, itemizable_id: null })
  line.quantity = valueCasts.number(line.quantity, 3)
  line.id = before?.id

  // Who does not see costs has no say in them.
  if (sent.currency_cost === undefined || !context.can('common_sales_costs_view')) {
    if (before && before.item_id === line.item_id) line.currency_cost = before.currency_cost
    else if (item) line.currency_cost = costOf(item, context) / order.currency_rate
  }
  const errors = faultsOf(line, order)
  if (Object.keys(errors).length) throw invalid(errors)
  return line
}

/** The lines of a request. One whose id is not of this order is new. */
export const readLines = async (context: Context, order: OrderRow, given: unknown, stored: OrderLineRow[]) => {
  const sent = asList(given).map(asObject)
  const itemIds = sent.map(line => (line.itemizable_type === modelClass.item ? asId(line.itemizable_id) : undefined))
  const catalog = await itemsOf(context, itemIds)
  const unused = new Map<unknown, Line>(stored.map(line => [line.id, line]))
  const floor = await priceFloor(context)
  const [lines, errors]: [Line[], FieldErrors] = [[], {}]
  for (const [index, entry] of sent.entries()) {
    const [item, before] = [catalog.get(itemIds[index]), unused.get(entry.id)]
    unused.delete(entry.id)
    try {
      const line = await readLine(context, order, entry, item, before)
      if (item && isBelowPriceFloor(line, order, item.price, floor))
        throw invalid({ currency_price: texts.below_price_floor })
      lines.push(line)
    } catch (refusal) {
      if (!(refusal instanceof Refusal)) throw refusal
      for (const [field, text] of Object.entries(refusal.errors ?? {})) errors[`items.${index}.${field}`] = text
    }
  }
  if (Object.keys(errors).length) throw invalid(errors)
  return lines
}

/** Works out the order's figures from its lines and extra costs, and stores them. */
export const storeTotals = async (context: Context, order: OrderRow, lines: LineEntry[]) => {
  const { db } = context
  const base = await baseCurrency(context)
  const inBase = (amount: number) => roundMoney(amount * order.currency_rate, base)
  const { discount, tax, withheld, total } = orderTotals(lines, order)
  const extra_cost = sumOf(
    await db.select().from(salesOrderCosts).where(eq(salesOrderCosts.order_id, order.id)),
    'cost_amount',
  )
  // As the lines keep their costs, so that reports by order and by line agree.
  const goods = exactSum(lines.map(line => valueCasts.number(lineFigures(line, order).cost, 4) * line.quantity!))
  const figures = {
    ...{ discount_total: inBase(discount), tax_total: inBase(tax), currency_sales: total, sales: inBase(total) },
    extra_tax_value: order.extra_tax ? extraTaxRates[order.extra_tax] : 0,
    extra_tax_amount: inBase(withheld),
    extra_cost,
    total_cost: goods + extra_cost,
  }
  const [stored] = await db.update(salesOrders).set(figures).where(eq(salesOrders.id, order.id)).returning()
  return stored
}

/** Makes these the order's lines, and answers the order with its new figures. */
export const storeLines = async (context: Context, order: OrderRow, lines: Line[]) => {
  const { db } = context
  const catalog = await itemsOf(
    context,
    lines.map(line => line.item_id),
  )
  const base = await baseCurrency(context)
  const shares = lineShares(lines, order)
  const rows = lines.map((line, position) => {
    const figures = lineFigures(line, order)
    const item = catalog.get(line.item_id)
    const commission = item ? commissionOn(item, { amount: figures.total_amount, quantity: line.quantity }) : 0
    const place = { order_id: order.id, position, share: shares[position] }
    return { ...line, ...figures, ...place, commission: roundMoney(commission, base) }
  })

  const kept = rows.flatMap(({ id }) => id ?? [])
  await db
    .delete(salesOrderItems)
    .where(and(eq(salesOrderItems.order_id, order.id), notInArray(salesOrderItems.id, kept)))
  for (const row of rows) if (row.id) await db.update(salesOrderItems).set(row).where(eq(salesOrderItems.id, row.id))
  const added = rows.filter(({ id }) => !id)
  if (added.length) await db.insert(salesOrderItems).values(added)
  return storeTotals(context, order, lines)
}
