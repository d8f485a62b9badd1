import { decimalsOf, fewestDecimals, minorUnits } from './money'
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

/** How much of a line of an invoice can still be returned. */
interface LineLeft extends SoldAs {
  id: number
  quantity: number
  /** What was paid for a piece after all discounts, without tax, and what credit notes have left of that. */
  paid: number
  /** The part of its price that credit notes have left. */
  share: number
}

/** The part of an invoice that was not returned, in its own currency and (`worths`) in the company's. */
export interface LeftOfSale {
  /** How many returns there were. */
  returns: number
  lines: LineLeft[]
  amounts: Amounts
  worths: Amounts
}

interface SoldAs {
  item_id?: number | null
  name?: string | null
}

/** The fields of a line of a return or credit note that are needed here. */
export interface ReturnedLine extends SoldAs {
  quantity?: number | string | null
  /** The line of the invoice that it takes back. */
  sale_line_id?: number | null
  /** The customer keeps the goods. */
  is_price_only?: boolean
}

export const sellsTheSame = (one: SoldAs, other: SoldAs) =>
  one.item_id || other.item_id ? one.item_id === other.item_id : one.name === other.name

/**
 * Takes goods back from the lines that have sold them. What names no line takes from all that have sold the same, in their
 * order. `excess` are those of which more would come back than was sold.
 */
export const takeBack = <Sold extends SoldAs & { id?: number; quantity: number }, Back extends ReturnedLine>(
  sold: Sold[],
  back: Back[],
) => {
  const left = sold.map(line => ({ ...line }))
  const excess: Back[] = []
  const goods = back.filter(({ is_price_only }) => !is_price_only)
  const own = ({ sale_line_id }: Back) => left.filter(({ id }) => sale_line_id && id === sale_line_id)
  for (const line of [...goods.filter(line => own(line).length), ...goods.filter(line => !own(line).length)]) {
    const named = own(line)
    let open = numberOrZero(line.quantity)
    for (const from of named.length ? named : left.filter(other => sellsTheSame(other, line))) {
      const taken = Math.min(open, from.quantity)
      from.quantity = exactSum([from.quantity, -taken])
      open = exactSum([open, -taken])
    }
    if (open > 0) excess.push(line)
  }
  return { left, excess }
}

interface SaleLine extends SoldAs {
  id?: number
  quantity?: number | string | null
  currency_rate?: number | string | null
  net_amount?: number
}

type Priced<Line> = Amounts & Record<`currency_${keyof Amounts}`, number> & { currency?: string | null; items: Line[] }
type Back = ReturnedLine & Pick<SaleLine, 'currency_rate' | 'net_amount'>

/** In the currency of the document. */
const netOf = ({ currency_rate, net_amount }: Pick<SaleLine, 'currency_rate' | 'net_amount'>) =>
  numberOrZero(net_amount) / (numberOrZero(currency_rate) || 1)

/**
 * Whoever was given something back for goods that he has kept gets only the rest when they come back too. What was given
 * back for no line in particular lowers all of them.
 */
const lessCredited = (
  left: Omit<LineLeft, 'share'>[],
  { items, currency }: Pick<Priced<SaleLine>, 'currency' | 'items'>,
  back: Back[],
): LineLeft[] => {
  const sum = (amounts: number[]) => amounts.reduce((total, amount) => total + amount, 0)
  const charged = (sold: SaleLine[], returned: Back[]) => sum(sold.map(netOf)) - sum(returned.map(netOf))
  // Each return was rounded by itself.
  const shareOf = (rest: number, price: number) =>
    price && minorUnits(price - rest, currency) > back.length + 1 ? Math.max(0, rest) / price : 1
  const lowered = left.map((line, at) => {
    const own = back.filter(({ sale_line_id }) => sale_line_id && sale_line_id === line.id)
    return shareOf(charged([items[at]], own), line.paid * line.quantity)
  })
  const all = shareOf(charged(items, back), sum(left.map(({ paid, quantity }, at) => paid * quantity * lowered[at])))
  return left.map((line, at) => ({ ...line, paid: line.paid * lowered[at] * all, share: lowered[at] * all }))
}

export const leftOfSale = (sale: Priced<SaleLine>, returned: Priced<Back>[]): LeftOfSale => {
  const less = (prefix: '' | 'currency_') =>
    Object.fromEntries(
      amountNames.map(name => [
        name,
        exactSum([sale[`${prefix}${name}`], ...returned.map(back => -back[`${prefix}${name}`])]),
      ]),
    ) as Amounts
  const lines = sale.items.map(line => {
    const { id = 0, item_id, name } = line
    const quantity = numberOrZero(line.quantity)
    return { id, item_id, name, quantity, paid: netOf(line) / quantity }
  })
  const back = returned.flatMap(({ items }) => items)
  return {
    returns: returned.length,
    lines: lessCredited(takeBack(lines, back).left, sale, back),
    amounts: less('currency_'),
    worths: less(''),
  }
}

/** The lines of an invoice with the quantities that can still be returned, at what is still charged for them. */
export const linesLeft = <Own extends { id?: unknown; currency_price?: number | string | null }>(
  sold: Own[],
  { lines }: Pick<LeftOfSale, 'lines'>,
  currency?: string | null,
) =>
  sold.flatMap(line => {
    const { quantity = 0, share = 1 } = lines.find(({ id }) => id === line.id) ?? {}
    const price = numberOrZero(line.currency_price) * share
    const lowered = share < 1 && {
      currency_price: fewestDecimals(price, each => each * quantity, currency, decimalsOf(currency)),
    }
    return quantity > 0 ? [{ ...line, quantity, ...lowered }] : []
  })

/** Whether a return takes back everything that is left of its invoice. */
export const takesTheRest = (lines: ReturnedLine[], { lines: sold }: Pick<LeftOfSale, 'lines'>) => {
  const { left, excess } = takeBack(sold, lines)
  return !excess.length && left.every(({ quantity }) => !quantity)
}

/**
 * The last return of an invoice gets the exact remaining amounts. Otherwise the returns could differ from the invoice
 * by a cent, because each is rounded separately.
 */
export const closing = (
  lines: ReturnedLine[],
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
