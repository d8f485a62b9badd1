import { extraTaxRates, type ExtraTax } from './extra-tax'
import { exactSum, numberOrZero, valueCasts } from './values'

// Amounts are in the document's currency, and each `currency_` twin is in the company's. Sales have it the other way round.

export const purchaseOrderStages = ['pending', 'shipped', 'arrived'] as const
export const purchaseOrderPriorities = ['normal', 'urgent', 'top_urgent'] as const
export const purchasePaymentTypes = ['cash', 'check', 'money_transfer', 'installment', 'other'] as const
export const purchaseRequestTypes = ['product', 'service'] as const

/** What can be told of an order also after its goods have begun to come. */
export const purchaseOrderTracking = ['stage', 'priority', 'delivery_date', 'delivered_at'] as const

/** An emptied field of a form counts as 0. */
type Figure = number | string | null

/** What is typed of a line. A discount or tax that is no percentage is that of the whole line. */
export interface PurchaseLineTerms {
  price?: Figure
  quantity?: Figure
  percentage_discount?: boolean
  discount_value?: Figure
  percentage_tax?: boolean
  tax_value?: Figure
}

/** What is typed of a document, beside its lines. */
export interface PurchaseTerms {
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

/** The discount comes off first; the tax is on the rest. Nothing is rounded. */
export const purchaseLineAmounts = (line: PurchaseLineTerms, rate = 1) => {
  const [price, quantity] = [numberOrZero(line.price), numberOrZero(line.quantity)]
  const total_amount = price * quantity
  const discount_amount = amountOrShare(line.discount_value, line.percentage_discount, total_amount)
  const tax_amount = amountOrShare(line.tax_value, line.percentage_tax, total_amount - discount_amount)
  const taxed_price = price + perUnit(tax_amount - discount_amount, quantity)
  return {
    ...{ total_amount, discount_amount, tax_amount, taxed_price },
    currency_price: price * rate,
    currency_total_amount: total_amount * rate,
    currency_discount: discount_amount * rate,
    currency_tax: tax_amount * rate,
    currency_taxed_price: taxed_price * rate,
  }
}

/** The sums of a purchase invoice, order or return. The extra tax is added. Nothing is rounded. */
export const purchaseTotals = (document: PurchaseTerms, lines: PurchaseLineTerms[]) => {
  const rate = numberOrZero(document.currency_rate)
  const amounts = lines.map(line => purchaseLineAmounts(line))
  const sum = (name: keyof (typeof amounts)[number]) => amounts.reduce((total, line) => total + line[name], 0)
  const [subtotal, lineDiscounts, total_tax] = [sum('total_amount'), sum('discount_amount'), sum('tax_amount')]
  const [shipping, other] = [numberOrZero(document.shipping_cost), numberOrZero(document.other_cost)]

  const discount_amount = amountOrShare(document.discount_value, document.percentage_discount, subtotal)
  const total_discount = discount_amount + lineDiscounts
  const net = subtotal - total_discount
  const extra_tax_amount = document.extra_tax ? net * extraTaxRates[document.extra_tax] : 0
  const total = net + total_tax + shipping + other + extra_tax_amount
  const adv_payment_amount = amountOrShare(document.adv_payment_value, document.percentage_adv_payment, total)
  return {
    ...{ subtotal, discount_amount, total_discount, total_tax, extra_tax_amount, total, adv_payment_amount },
    currency_subtotal: subtotal * rate,
    /** Of the lines only. */
    currency_discount: lineDiscounts * rate,
    currency_tax: total_tax * rate,
    currency_extra_tax: extra_tax_amount * rate,
    currency_shipping_cost: shipping * rate,
    currency_other_cost: other * rate,
    currency_total: total * rate,
    currency_adv_payment: adv_payment_amount * rate,
  }
}

export type PurchaseTotals = ReturnType<typeof purchaseTotals>

interface CostedLine {
  id?: number | null
  price: Figure
  quantity: Figure
  discount_amount?: Figure
}

const twoDecimals = (amount: number) => valueCasts.number(amount, 2)

const netPrice = ({ price, discount_amount, quantity }: CostedLine) =>
  numberOrZero(price) - perUnit(numberOrZero(discount_amount), numberOrZero(quantity))

/**
 * The landed unit cost of each line by its id, in the company's currency: its net price, and its share by value of an
 * `extra` that is in that currency already. Goods that are worth nothing share it by quantity.
 */
export const allocateExtraCostToItems = (lines: CostedLine[], extra?: number | null, rate = 1) => {
  const priced = lines.map(line => {
    const quantity = numberOrZero(line.quantity)
    const net = netPrice(line)
    return { id: line.id, quantity, net, value: net * quantity }
  })
  const weight = exactSum(priced.map(line => line.value)) ? 'value' : 'quantity'
  const weightOf = (some: typeof priced) => some.reduce((sum, line) => sum + line[weight], 0)
  const base = weightOf(priced)
  const weights = new Map<CostedLine['id'], number>()
  for (const line of priced) weights.set(line.id, (weights.get(line.id) ?? 0) + line[weight])

  const costs: Record<number, number> = {}
  for (const { id, net, quantity } of priced) {
    if (id === undefined || id === null) continue
    const borne = extra && base ? perUnit((extra * weights.get(id)!) / base, quantity) : 0
    costs[id] = extra ? twoDecimals(twoDecimals(net * rate) + twoDecimals(borne)) : net * rate
  }
  return costs
}

interface CostedDocument<Line> {
  shipping_cost: Figure
  other_cost: Figure
  currency_rate?: Figure
  items: Line[]
}

/** A document's lines, each with its landed `unit_cost`. What was `settled` later is in the company's currency. */
export const landedLines = <Line extends CostedLine & { id: number }>(document: CostedDocument<Line>, settled = 0) => {
  const rate = numberOrZero(document.currency_rate) || 1
  const extra = (numberOrZero(document.shipping_cost) + numberOrZero(document.other_cost)) * rate + settled
  const costs = allocateExtraCostToItems(document.items, extra, rate)
  return document.items.map(line => ({ ...line, unit_cost: twoDecimals(costs[line.id]) }))
}

interface ReceivableLine extends CostedLine {
  id: number
  item: { is_service?: boolean } | null
  processed_quantity?: Figure
  expires_at?: string | null
}

/** What a receiving note may still take of an order or invoice: the goods that have not come, at their landed costs. */
export const linesToReceive = <Line extends ReceivableLine>(document: CostedDocument<Line>) =>
  landedLines(document).flatMap(({ item, quantity, processed_quantity, unit_cost, expires_at = null }) => {
    const open = valueCasts.number(numberOrZero(quantity) - numberOrZero(processed_quantity), 3)
    if (!item || item.is_service || !(open > 0)) return []
    const limits = { quantity: open, quantity_limit: open, custom_price: unit_cost, custom_cost: unit_cost }
    return [{ item: item as NonNullable<Line['item']>, ...limits, expires_at }]
  })

/** What the form of a receiving note starts from. */
export const receivingPrefillOf = <Line extends ReceivableLine, Supplier>(
  document: CostedDocument<Line> & { id: number; model_name?: string; supplier: Supplier },
) => ({
  reference_id: document.id,
  reference_type: document.model_name!,
  supplier: document.supplier,
  items: linesToReceive(document),
})

/** The terms for a part of an order's line: a discount or tax in money shrinks with the quantity. */
export const termsForPart = (line: PurchaseLineTerms, quantity: number) => {
  const part = perUnit(quantity, numberOrZero(line.quantity))
  const scaled = (value: Figure | undefined, isPercentage?: boolean) =>
    valueCasts.number(numberOrZero(value) * (isPercentage ? 1 : part), 4)
  return {
    quantity,
    price: numberOrZero(line.price),
    percentage_discount: Boolean(line.percentage_discount),
    discount_value: scaled(line.discount_value, line.percentage_discount),
    percentage_tax: Boolean(line.percentage_tax),
    tax_value: scaled(line.tax_value, line.percentage_tax),
  }
}

/** What some of an order's goods bear of its shipping and other costs: shared as their landed costs were. */
export const costsForPart = (order: CostedDocument<CostedLine>, part: { line: CostedLine; quantity: number }[]) => {
  const value = (line: CostedLine, quantity: number) => netPrice(line) * quantity
  const whole = order.items.map(line => ({ line, quantity: numberOrZero(line.quantity) }))
  const byValue = whole.some(({ line, quantity }) => value(line, quantity))
  const weightOf = (some: typeof part) =>
    exactSum(some.map(({ line, quantity }) => (byValue ? value(line, quantity) : quantity)))
  const borne = (cost: Figure) => twoDecimals(perUnit(numberOrZero(cost) * weightOf(part), weightOf(whole)))
  return { shipping_cost: borne(order.shipping_cost), other_cost: borne(order.other_cost) }
}

/** The extra tax and the overall discount for some of an order's goods. One in money is shared by their gross value. */
export const overallTermsForPart = (
  order: PurchaseTerms & { items: PurchaseLineTerms[] },
  part: PurchaseLineTerms[],
) => {
  const { subtotal, discount_amount } = purchaseTotals(order, order.items)
  const share = twoDecimals(perUnit(discount_amount * purchaseTotals(order, part).subtotal, subtotal))
  return {
    percentage_discount: Boolean(order.percentage_discount),
    discount_value: order.percentage_discount ? numberOrZero(order.discount_value) : share,
    extra_tax: order.extra_tax ?? null,
  }
}
