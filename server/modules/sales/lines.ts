import { appRegistry } from '@contract/apps'
import { extraTaxRates } from '@contract/extra-tax'
import { commissionOn } from '@contract/item-pricing'
import { modelClass } from '@contract/models'
import { roundMoney, spreadMoney } from '@contract/money'
import {
  discountOf,
  grossOf,
  isBelowPriceFloor,
  isSoldAsBefore,
  lineShares,
  orderTotals,
  recalculateSalesOrderLines,
} from '@contract/sales-orders'
import { exactSum, valueCasts } from '@contract/values'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { linesOf, type Line } from '../../core/lines'
import type { FieldErrors } from '../../core/refusal'
import { baseCurrency } from '../common/exchange-rates'
import { describedLinks, isSameLink, refusedLinks } from '../items'
import { items } from '../items/tables'
import { settingValue } from '../settings/values'
import { salesOrderItems, type OrderRow } from './tables'
import { termOf } from './term'
import { texts } from './texts'

export type OrderLine = Line<typeof salesOrderItems>
type Item = typeof items.$inferSelect

const amounts = ['currency_price', 'discount_value', 'tax_value', 'unit_capacity', 'unit_amount'] as const

/** Somebody who may not see costs cannot change those of catalog items or of stored lines. */
const takeCost = ({ can }: Context, line: OrderLine, item_id: number | null, sent: unknown) => {
  const stored = line.id !== undefined && line.item_id === item_id
  const hasSay = can('common_sales_costs_view') || (!stored && !item_id)
  const entry: Partial<OrderLine> = line
  if (hasSay && sent !== undefined) {
    entry.currency_cost = Number(sent)
    // The new cost is meant at the order's present exchange rate.
    delete entry.currency_rate
  } else if (!stored) delete entry.currency_cost
}

export const orderLines = linesOf(salesOrderItems, 'order_id', {
  fields: [...amounts, 'itemizable_type', 'itemizable_id', 'name', 'description', 'quantity', 'tax_included'],
  knownBy: { record: ['itemizable_type', 'itemizable_id'], price: 'currency_price' },
  complete(context, line, sent) {
    if (!line.itemizable_id || !line.itemizable_type) line.itemizable_type = line.itemizable_id = null
    const item_id = line.itemizable_type === modelClass.item ? line.itemizable_id : null
    takeCost(context, line, item_id, sent.currency_cost)
    Object.assign(line, { item_id, quantity: valueCasts.number(line.quantity, 3) })
  },
  check(_, line) {
    const errors: FieldErrors = {}
    for (const field of amounts) if (line[field] < 0) errors[field] = 'not_negative'
    if (!((line.currency_cost ?? 0) >= 0)) errors.currency_cost = 'wrong'
    if (!(line.quantity > 0)) errors.quantity = 'above_zero'
    return errors
  },
})

const catalogOf = async ({ db }: Context, lines: OrderLine[]) => {
  const ids = lines.flatMap(line => line.item_id ?? [])
  const found = ids.length ? await db.select().from(items).where(among(items.id, ids)) : []
  return new Map<number | null, Item>(found.map(item => [item.id, item]))
}

const costOf = (item: Item, { tenant }: Context) =>
  [appRegistry.WSM.key, appRegistry.Pms.key].some(app => tenant.apps.includes(app))
    ? (item.avg_cost ?? item.cost)
    : item.cost

/** The highest discount from the catalog's price that the caller may give, in percent. 0 if he has no limit. */
const priceFloor = async (context: Context) =>
  !context.member?.is_owner && context.can('common_strict_item_pricing')
    ? Number(await settingValue(context, 'shared', 'item_final_price_limit'))
    : 0

/** Lines without a name get the name of their record. */
export const nameLines = async (context: Context, lines: OrderLine[]) => {
  if (lines.every(line => line.name)) return
  const described = await describedLinks(context, lines)
  for (const [index, line] of lines.entries()) line.name ||= described[index]?.name ?? ''
}

/** Finds mistakes in lines, depending on the terms of their order. */
export const faultsOfLines = async (
  context: Context,
  order: OrderRow,
  lines: OrderLine[],
  former: OrderLine[],
  stored?: OrderRow,
) => {
  const [described, floor] = [await describedLinks(context, lines), await priceFloor(context)]
  // What is reserved for one customer cannot go to another one with his order.
  const had = order.customer_id === stored?.customer_id ? former : []
  const refused = await refusedLinks(context, lines, had, { ...order, ...(await termOf(context, order)) })
  const errors: FieldErrors = {}
  for (const [index, line] of lines.entries()) {
    const [link, at] = [described[index], `items.${index}`]
    const before = former.find(({ id }) => id === line.id)
    // A stored line stays when its record is deleted, but a new line needs an existing record.
    if (line.itemizable_id && !link && !isSameLink(line, before)) errors[`${at}.itemizable`] = 'missing_record'
    if (!line.name) errors[`${at}.name`] = 'required'
    if (refused[index]) errors[`${at}.quantity`] = refused[index]
    if (exactSum([discountOf(line, order), -grossOf(line)]) > 0)
      errors[`${at}.discount_value`] = texts.discount_above_line
    const isAsBefore = stored && isSoldAsBefore(line, order, { ...stored, items: former })
    if (link && !isAsBefore && isBelowPriceFloor(line, order, link.price, floor))
      errors[`${at}.currency_price`] = texts.below_price_floor
  }
  return errors
}

/** As many decimals as are stored, so that reports by document and by line agree. */
export const costOfLine = ({ cost, quantity }: Pick<OrderLine, 'cost' | 'quantity'>) =>
  valueCasts.number(cost * quantity, 4)

/**
 * Works out all values of the lines and returns the order's totals. A line that stays as it was keeps its commission,
 * whatever its item has come to give since.
 */
export const priceOrder = async (
  context: Context,
  order: OrderRow,
  lines: OrderLine[],
  former: Pick<OrderLine, 'id' | 'item_id' | 'quantity' | 'total_amount' | 'commission'>[] = [],
) => {
  const [catalog, base] = [await catalogOf(context, lines), await baseCurrency(context)]
  for (const line of lines) {
    const item = catalog.get(line.item_id)
    if (line.currency_cost === undefined)
      Object.assign(line, { currency_cost: item ? costOf(item, context) : 0, currency_rate: 1 })
  }
  const [figures, shares] = [recalculateSalesOrderLines(lines, order), lineShares(lines, order)]
  for (const [index, line] of lines.entries()) {
    const item = catalog.get(line.item_id)
    Object.assign(line, figures[index], { share: shares[index] })
    // Uses the value as it will be stored, so that reports by order and by line agree.
    line.cost = valueCasts.number(line.cost, 4)
    const unchanged = former.find(
      ({ id, item_id, quantity, total_amount }) =>
        id === line.id &&
        item_id === line.item_id &&
        quantity === line.quantity &&
        total_amount === valueCasts.number(line.total_amount, 4),
    )
    line.commission =
      unchanged?.commission ?? (item ? roundMoney(commissionOn(item, { ...line, amount: line.total_amount }), base) : 0)
  }

  const inBase = (amount: number) => roundMoney(amount * order.currency_rate, base)
  const { discount, tax, withheld, total } = orderTotals(lines, order)
  const net = exactSum([inBase(total), -inBase(tax), inBase(withheld)])
  const divided = (amount: number, by: 'total_amount' | 'tax_total') =>
    spreadMoney(
      amount,
      lines.map(line => line[by]),
      base,
    )
  const [nets, taxes] = [divided(net, 'total_amount'), divided(inBase(tax), 'tax_total')]
  lines.forEach((line, index) => Object.assign(line, { net_amount: nets[index], net_tax: taxes[index] }))
  return {
    discount_total: inBase(discount),
    tax_total: inBase(tax),
    currency_sales: total,
    sales: inBase(total),
    extra_tax_value: order.extra_tax ? extraTaxRates[order.extra_tax] : 0,
    extra_tax_amount: inBase(withheld),
    total_cost: exactSum([order.extra_cost, ...lines.map(costOfLine)]),
  }
}
