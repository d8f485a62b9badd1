import { extraTaxRates, type ExtraTax } from './extra-tax'
import { decimalsOf, roundMoney, sumMoney } from './money'
import { exactSum, numberOrZero, sumOf, valueCasts } from './values'

// Amounts are in the document's currency, and the same names with `currency_` are in the company's. In sales documents
// it is the other way round.

export const purchaseOrderStages = ['pending', 'shipped', 'arrived'] as const
export const purchaseOrderPriorities = ['normal', 'urgent', 'top_urgent'] as const
export const purchasePaymentTypes = ['cash', 'check', 'money_transfer', 'installment', 'other'] as const
export const purchaseRequestTypes = ['product', 'service'] as const

/** Fields of an order that can still be changed after the first goods have arrived. */
export const purchaseOrderTracking = ['stage', 'priority', 'delivery_date', 'delivered_at'] as const

/** An empty field of a form counts as 0. */
type Figure = number | string | null

/** The values that are typed for a line. A discount or tax that is not a percentage applies to the whole line. */
interface PurchaseLineTerms {
  price?: Figure
  quantity?: Figure
  percentage_discount?: boolean
  discount_value?: Figure
  percentage_tax?: boolean
  tax_value?: Figure
}

/** The values that are typed for a document, besides its lines. */
export interface PurchaseTerms {
  currency?: string | null
  currency_rate?: Figure
  percentage_discount?: boolean
  discount_value?: Figure
  shipping_cost?: Figure
  other_cost?: Figure
  extra_tax?: ExtraTax | null
  percentage_adv_payment?: boolean
  adv_payment_value?: Figure
}

const amountOrShare = (value: Figure | undefined, isPercentage: boolean | undefined, whole: number) =>
  isPercentage ? (whole * numberOrZero(value)) / 100 : numberOrZero(value)

const perUnit = (amount: number, quantity: number) => (quantity ? amount / quantity : 0)

/** The discount is subtracted first, and the tax is worked out from the rest. Nothing is rounded. */
export const purchaseLineAmounts = (line: PurchaseLineTerms, rate = 1) => {
  const [price, quantity] = [numberOrZero(line.price), numberOrZero(line.quantity)]
  const total_amount = price * quantity
  const discount_amount = amountOrShare(line.discount_value, line.percentage_discount, total_amount)
  const tax_amount = amountOrShare(line.tax_value, line.percentage_tax, total_amount - discount_amount)
  const taxed_price = price + perUnit(tax_amount - discount_amount, quantity)
  return {
    total_amount,
    discount_amount,
    tax_amount,
    taxed_price,
    currency_price: price * rate,
    currency_total_amount: total_amount * rate,
    currency_discount: discount_amount * rate,
    currency_tax: tax_amount * rate,
    currency_taxed_price: taxed_price * rate,
  }
}

/**
 * The totals of a purchase invoice, order or return. Each is rounded to what can be paid, and the total is the sum of
 * the rounded ones. The extra tax is added. `base` is the company's currency; the amounts with `currency_` are
 * converted to it.
 */
export const purchaseTotals = (document: PurchaseTerms, lines: PurchaseLineTerms[], base?: string | null) => {
  const { currency } = document
  const rounded = (amount: number) => roundMoney(amount, currency)
  const worth = (amount: number) => roundMoney(amount * numberOrZero(document.currency_rate), base)
  const amounts = lines.map(line => purchaseLineAmounts(line))
  const sum = (name: keyof (typeof amounts)[number]) => amounts.reduce((total, line) => total + line[name], 0)
  const [shipping, other] = [document.shipping_cost, document.other_cost].map(cost => rounded(numberOrZero(cost)))

  const [subtotal, total_tax, lineDiscounts] = [sum('total_amount'), sum('tax_amount'), sum('discount_amount')]
  const discount = amountOrShare(document.discount_value, document.percentage_discount, subtotal)
  const figures = {
    subtotal: rounded(subtotal),
    discount_amount: rounded(discount),
    total_discount: rounded(discount + lineDiscounts),
    total_tax: rounded(total_tax),
  }
  const net = figures.subtotal - figures.total_discount
  const extra_tax_amount = rounded(document.extra_tax ? net * extraTaxRates[document.extra_tax] : 0)
  const total = sumMoney([net, figures.total_tax, shipping, other, extra_tax_amount], currency)
  const advance = amountOrShare(document.adv_payment_value, document.percentage_adv_payment, total)
  return {
    ...figures,
    extra_tax_amount,
    total,
    adv_payment_amount: rounded(advance),
    currency_subtotal: worth(figures.subtotal),
    /** Only the discounts of the lines. */
    currency_discount: worth(rounded(lineDiscounts)),
    currency_tax: worth(figures.total_tax),
    currency_extra_tax: worth(extra_tax_amount),
    currency_shipping_cost: worth(shipping),
    currency_other_cost: worth(other),
    currency_total: worth(total),
    currency_adv_payment: worth(rounded(advance)),
  }
}

export type PurchaseTotals = ReturnType<typeof purchaseTotals>

interface CostedLine {
  id?: number | null
  price: Figure
  quantity: Figure
  discount_amount?: Figure
}

/** A unit's cost has the decimals of the company's currency, but at least two. */
const unitCost = (amount: number, currency?: string | null) =>
  valueCasts.number(amount, Math.max(2, decimalsOf(currency)))

const netPrice = ({ price, discount_amount, quantity }: CostedLine) =>
  numberOrZero(price) - perUnit(numberOrZero(discount_amount), numberOrZero(quantity))

/**
 * Lines with their net price, and what each bears of additional costs. The shares depend on the lines' values, or on
 * their quantities if all goods have a value of zero.
 */
const withShares = <Line extends CostedLine>(lines: Line[], extra?: number | null) => {
  const priced = lines.map(line => {
    const quantity = numberOrZero(line.quantity)
    const net = netPrice(line)
    return { line, id: line.id, quantity, net, value: net * quantity }
  })
  const weight = exactSum(priced.map(line => line.value)) ? 'value' : 'quantity'
  const weightOf = (some: typeof priced) => some.reduce((sum, line) => sum + line[weight], 0)
  const base = weightOf(priced)
  const weights = new Map<CostedLine['id'], number>()
  for (const line of priced) weights.set(line.id, (weights.get(line.id) ?? 0) + line[weight])
  return priced.map(line => ({ ...line, borne: extra && base ? (extra * weights.get(line.id)!) / base : 0 }))
}

/**
 * The cost of one unit for each line, by the line's id, in the company's currency: the net price plus a share of
 * `extra`, which is already in that currency.
 */
export const allocateExtraCostToItems = (
  lines: CostedLine[],
  extra?: number | null,
  rate = 1,
  currency?: string | null,
) => {
  const costs: Record<number, number> = {}
  const rounded = (amount: number) => unitCost(amount, currency)
  for (const { id, net, quantity, borne } of withShares(lines, extra)) {
    if (id === undefined || id === null) continue
    costs[id] = extra ? rounded(rounded(net * rate) + rounded(perUnit(borne, quantity))) : net * rate
  }
  return costs
}

interface CostedDocument<Line> {
  shipping_cost: Figure
  other_cost: Figure
  /** The discount on the whole document. */
  discount_amount?: Figure
  currency_rate?: Figure
  items: Line[]
}

/**
 * A document's lines, each with what its goods are `worth` after all additional costs and the discount on the whole
 * document, and with the `unit_cost` that people read. That is rounded, so only the worth can be added up. Costs in
 * `settled` were added later and are in the company's currency, like the results.
 */
export const landedLines = <Line extends CostedLine & { id: number }>(
  document: CostedDocument<Line>,
  currency?: string | null,
  settled = 0,
) => {
  const rate = numberOrZero(document.currency_rate) || 1
  const { shipping_cost, other_cost, discount_amount } = document
  const extra = exactSum([shipping_cost, other_cost, -numberOrZero(discount_amount)]) * rate + settled
  const costs = allocateExtraCostToItems(document.items, extra, rate, currency)
  return withShares(document.items, extra).map(({ line, value, borne }) => ({
    ...line,
    unit_cost: unitCost(costs[line.id], currency),
    worth: value * rate + borne,
  }))
}

interface ReceivableLine extends CostedLine {
  id: number
  item: { is_service?: boolean } | null
  processed_quantity?: Figure
  expires_at?: string | null
}

/** What can still be received for an order or invoice: the missing goods with their unit costs. */
export const linesToReceive = <Line extends ReceivableLine>(document: CostedDocument<Line>, currency?: string | null) =>
  landedLines(document, currency).flatMap(
    ({ id, item, quantity, processed_quantity, unit_cost, expires_at = null }) => {
      const open = valueCasts.number(numberOrZero(quantity) - numberOrZero(processed_quantity), 3)
      if (!item || item.is_service || !(open > 0)) return []
      const limits = { quantity: open, quantity_limit: open, custom_price: unit_cost, custom_cost: unit_cost }
      return [{ source_line_id: id, item: item as NonNullable<Line['item']>, ...limits, expires_at }]
    },
  )

/** The initial values in the form of a receiving note. */
export const receivingPrefillOf = <Line extends ReceivableLine, Supplier>(
  document: CostedDocument<Line> & { id: number; model_name?: string; supplier: Supplier },
  currency?: string | null,
) => ({
  reference_id: document.id,
  reference_type: document.model_name!,
  supplier: document.supplier,
  items: linesToReceive(document, currency),
})

/** The terms for a part of a line. A discount or tax that is an amount becomes smaller with the quantity. */
export const termsForPart = (line: PurchaseLineTerms, quantity: number, currency?: string | null) => {
  const part = perUnit(quantity, numberOrZero(line.quantity))
  const scaled = (value: Figure | undefined, isPercentage?: boolean) =>
    isPercentage ? numberOrZero(value) : roundMoney(numberOrZero(value) * part, currency)
  return {
    quantity,
    price: numberOrZero(line.price),
    percentage_discount: Boolean(line.percentage_discount),
    discount_value: scaled(line.discount_value, line.percentage_discount),
    percentage_tax: Boolean(line.percentage_tax),
    tax_value: scaled(line.tax_value, line.percentage_tax),
  }
}

/** The values of an earlier invoice for a part of an order that later invoices depend on. */
export interface BilledPart {
  shipping_cost: number
  other_cost: number
  discount_amount: number
  items: { item_id: number | null; price: number; quantity: number; discount_amount: number; tax_amount: number }[]
}

type OrderedLine = PurchaseLineTerms & CostedLine & { item_id: number | null }

const isAt = ({ line }: { line: OrderedLine }, { price }: { price: number }) => numberOrZero(line.price) === price

/**
 * The lines of an order, each with the quantity that was already invoiced. If an item has several lines, those at the
 * price of the invoice are filled first.
 */
const withBilled = <Line extends OrderedLine>({ items, billed = [] }: BilledOrder<Line>) => {
  const lines = items.map(line => ({ line, quantity: 0, discount_amount: 0, tax_amount: 0 }))
  for (const part of billed.flatMap(invoice => invoice.items)) {
    const ofItem = lines.filter(({ line }) => line.item_id === part.item_id)
    const same = ofItem.toSorted((one, other) => Number(isAt(other, part)) - Number(isAt(one, part)))
    const own = same.find(({ line, quantity }) => quantity < numberOrZero(line.quantity)) ?? same.at(-1)
    for (const name of ['quantity', 'discount_amount', 'tax_amount'] as const)
      if (own) own[name] = exactSum([own[name], part[name]])
  }
  return lines
}

interface BilledOrder<Line> extends PurchaseTerms {
  items: Line[]
  billed?: BilledPart[]
}

/**
 * The invoice for received goods of an order, with the order's terms: the lines, and their share of the amounts for the
 * whole order. All amounts are divided exactly to the cent; the last invoice gets the remainder.
 */
export const invoiceForPart = <Line extends OrderedLine>(
  order: BilledOrder<Line>,
  goods: { item_id: number; quantity: number; source_line_id?: number | null }[],
) => {
  const { currency, billed = [] } = order
  const rows = withBilled(order).map(({ line, ...before }) => {
    const open = Math.max(0, exactSum([line.quantity, -before.quantity]))
    return { line, before, open, quantity: 0 }
  })
  // Goods belong to the line that their note names, and beyond that to the next one with their item.
  for (const isNamed of [true, false])
    for (const { item_id, quantity, source_line_id } of goods) {
      if (Boolean(source_line_id) !== isNamed) continue
      const same = rows.filter(({ line }) => line.item_id === item_id)
      let wanted = quantity
      for (const row of [...same.filter(({ line }) => isNamed && line.id === source_line_id), ...same]) {
        const part = Math.min(wanted, exactSum([row.open, -row.quantity]))
        row.quantity = exactSum([row.quantity, part])
        wanted = exactSum([wanted, -part])
      }
    }
  const lines = rows.map(({ open, ...row }) => ({ ...row, isLast: row.quantity === open }))
  const items = lines
    .filter(({ quantity }) => quantity > 0)
    .map(({ line, before, quantity, isLast }) => {
      const terms = termsForPart(line, quantity, currency)
      const rest = (value: Figure | undefined, taken: number) =>
        Math.max(0, roundMoney(numberOrZero(value) - taken, currency))
      if (isLast && !line.percentage_discount) terms.discount_value = rest(line.discount_value, before.discount_amount)
      if (isLast && !line.percentage_tax) terms.tax_value = rest(line.tax_value, before.tax_amount)
      return { line, terms }
    })

  const isLast = lines.every(line => line.isLast)
  /**
   * Costs are divided by the same weights as in the goods' unit costs, and the total discount by the lines' value
   * before discounts.
   */
  const share = (name: keyof Omit<BilledPart, 'items'>, whole: Figure | undefined, weights: (line: Line) => number) => {
    const byWeight = order.items.some(line => weights(line) * numberOrZero(line.quantity))
    const weigh = (line: Line, quantity: number) => (byWeight ? weights(line) : 1) * quantity
    const part = exactSum(lines.map(({ line, quantity }) => weigh(line, quantity)))
    const all = exactSum(order.items.map(line => weigh(line, numberOrZero(line.quantity))))
    const left = numberOrZero(whole) - sumOf(billed, name)
    return Math.max(0, roundMoney(isLast ? left : Math.min(left, perUnit(numberOrZero(whole) * part, all)), currency))
  }
  const gross = (line: Line) => numberOrZero(line.price)
  return {
    items,
    terms: {
      shipping_cost: share('shipping_cost', order.shipping_cost, netPrice),
      other_cost: share('other_cost', order.other_cost, netPrice),
      percentage_discount: Boolean(order.percentage_discount),
      discount_value: order.percentage_discount
        ? numberOrZero(order.discount_value)
        : share('discount_amount', order.discount_value, gross),
      extra_tax: order.extra_tax ?? null,
    },
  }
}
