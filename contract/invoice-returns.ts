import { minorUnits } from './money'
import { exactSum, numberOrZero } from './values'

export const amountNames = [
  'subtotal',
  'discount',
  'total_discount_amount',
  'taxes',
  'extra_tax_amount',
  'shipping_cost',
  'total',
  'total_cost',
] as const
export type Amounts = Record<(typeof amountNames)[number], number>

type Sums = Omit<Amounts, 'subtotal' | 'discount' | 'total_cost'>

/** The total of the lines before tax. It is worked out from the other amounts, so that they add up to the total. */
export const subtotalOf = ({ total, total_discount_amount, taxes, extra_tax_amount, shipping_cost }: Sums) =>
  exactSum([total, total_discount_amount, -taxes, extra_tax_amount, -shipping_cost])

/** The part of an invoice that was not returned, in its own currency and (`worths`) in the company's. */
export interface LeftOfSale {
  /** How many returns there were. */
  returns: number
  /** By item, or by name for lines without an item. */
  quantities: Record<string, number>
  amounts: Amounts
  worths: Amounts
}

/** The fields of an invoice line that are needed here. */
interface Line {
  item_id?: number | null
  name?: string | null
  quantity?: number | string | null
  /** The customer keeps the goods. */
  is_price_only?: boolean
}

const goodsOf = ({ item_id, name }: Line) => String(item_id ?? name ?? '')

const quantitiesOf = (lines: Line[]) => {
  const quantities: Record<string, number> = {}
  for (const line of lines.filter(({ is_price_only }) => !is_price_only))
    quantities[goodsOf(line)] = exactSum([quantities[goodsOf(line)], numberOrZero(line.quantity)])
  return quantities
}

type Priced = Amounts & Record<`currency_${keyof Amounts}`, number> & { items: Line[] }

export const leftOfSale = (sale: Priced, returned: Priced[]): LeftOfSale => {
  const less = (prefix: '' | 'currency_') =>
    Object.fromEntries(
      amountNames.map(name => [
        name,
        exactSum([sale[`${prefix}${name}`], ...returned.map(back => -back[`${prefix}${name}`])]),
      ]),
    ) as Amounts
  const back = quantitiesOf(returned.flatMap(({ items }) => items))
  const quantities = Object.entries(quantitiesOf(sale.items)).map(([goods, sold]) => [
    goods,
    exactSum([sold, -numberOrZero(back[goods])]),
  ])
  return {
    returns: returned.length,
    quantities: Object.fromEntries(quantities),
    amounts: less('currency_'),
    worths: less(''),
  }
}

/** The lines with the quantities that can still be returned. */
export const linesLeft = <Own extends Line>(lines: Own[], { quantities }: LeftOfSale) => {
  const open = { ...quantities }
  return lines.flatMap(line => {
    const quantity = Math.min(numberOrZero(line.quantity), open[goodsOf(line)])
    open[goodsOf(line)] = exactSum([open[goodsOf(line)], -quantity])
    return quantity > 0 ? [{ ...line, quantity }] : []
  })
}

/** Whether a return takes back everything that is left of its invoice. */
export const takesTheRest = (lines: Line[], { quantities }: Pick<LeftOfSale, 'quantities'>) => {
  const back = quantitiesOf(lines)
  return (
    Object.entries(quantities).every(([goods, quantity]) => numberOrZero(back[goods]) === quantity) &&
    Object.keys(back).every(goods => goods in quantities)
  )
}

/**
 * The last return of an invoice gets the exact remaining amounts. Otherwise the returns could differ from the invoice
 * by a cent, because each is rounded separately.
 */
export const closing = (
  lines: Line[],
  amounts: Amounts,
  { left, currency }: { left?: LeftOfSale | null; currency?: string | null },
): Amounts => {
  if (!left) return amounts
  const parts = ['subtotal', 'total_discount_amount', 'taxes', 'extra_tax_amount'] as const
  const isLast =
    takesTheRest(lines, left) &&
    parts.every(part => Math.abs(minorUnits(left.amounts[part] - amounts[part], currency)) <= left.returns + 1)
  return isLast ? { ...amounts, ...Object.fromEntries(parts.map(part => [part, left.amounts[part]])) } : amounts
}
