import type { ExtraTax } from './extra-tax'
import { costAtRate, invoiceTotals } from './invoices'
import { priceAtRate } from './item-pricing'
import { roundMoney, spreadMoney } from './money'
import { exactSum, numberOrZero } from './values'

export const orderDiscountTypes = ['no', 'flat_rate', 'percentage'] as const
export const orderTaxTypes = ['no', 'percentage'] as const
export const paymentTypes = ['cash', 'installment'] as const

/** The group of named records with the sources of orders. */
export const orderSourceGroup = 'sales_order-source'

/** How many months there are between two invoices for a subscription. A "full" one has only one invoice. */
export const invoicePeriodMonths = { full: 0, monthly: 1, quarterly: 3, half_year: 6, yearly: 12 }
export type InvoicePeriod = keyof typeof invoicePeriodMonths

/** The values of an order that apply to all its lines. */
export interface OrderTerms {
  discount_type: (typeof orderDiscountTypes)[number]
  tax_type: (typeof orderTaxTypes)[number]
  currency_rate: number
  currency?: string | null
  extra_tax?: ExtraTax | null
}

type Entered = number | null

/** The values that are entered for a line, in the order's currency. */
export interface LineEntry {
  quantity?: Entered
  currency_price?: Entered
  currency_cost?: Entered
  /** The exchange rate for its cost, if that differs from the order's. */
  currency_rate?: Entered
  discount_value?: Entered
  tax_value?: Entered
  tax_included?: boolean
}

export const grossOf = (line: LineEntry) => numberOrZero(line.currency_price) * numberOrZero(line.quantity)

export const discountOf = (line: LineEntry, { discount_type }: OrderTerms) => {
  const value = numberOrZero(line.discount_value)
  return discount_type === 'flat_rate' ? value : discount_type === 'percentage' ? (grossOf(line) * value) / 100 : 0
}

/** Works out a line from its entries. Figures without `currency_` are in the company's currency. */
export const lineFigures = (line: LineEntry, terms: OrderTerms) => {
  const rate = terms.currency_rate
  const discount = discountOf(line, terms)
  const tax_value = terms.tax_type === 'percentage' ? numberOrZero(line.tax_value) : 0
  const amount = (grossOf(line) - discount) / (line.tax_included ? 1 + tax_value / 100 : 1)
  const tax = roundMoney((amount * tax_value) / 100, terms.currency)
  const currency_cost = costAtRate(line, rate)
  return {
    currency_rate: rate || numberOrZero(line.currency_rate),
    price: numberOrZero(line.currency_price) * rate,
    currency_cost,
    cost: numberOrZero(currency_cost) * rate,
    discount_value: terms.discount_type === 'no' ? 0 : numberOrZero(line.discount_value),
    currency_discount_total: discount,
    discount_total: discount * rate,
    tax_value,
    currency_tax_total: tax,
    tax_total: tax * rate,
    currency_total_amount: amount,
    total_amount: amount * rate,
  }
}

/**
 * Works out the lines from their entries. The order's tax is rounded once, and the lines' taxes add up to it exactly.
 */
export const recalculateSalesOrderLines = <Line extends LineEntry>(lines: Line[], terms: OrderTerms) => {
  const figures = lines.map(line => ({ ...line, ...lineFigures(line, terms) }))
  const taxes = spreadMoney(
    orderTotals(lines, terms).tax,
    figures.map(line => line.currency_tax_total),
    terms.currency,
  )
  return figures.map((line, index) => ({
    ...line,
    currency_tax_total: taxes[index],
    tax_total: taxes[index] * terms.currency_rate,
  }))
}

/**
 * The amount that the customer pays for a line. If the price includes tax, rounding the tax does not change the amount.
 */
const amountWithTax = (line: LineEntry, terms: OrderTerms) =>
  grossOf(line) - discountOf(line, terms) + (line.tax_included ? 0 : lineFigures(line, terms).currency_tax_total)

/**
 * Totals in the order's currency: total = subtotal + tax − withheld tax. The subtotal is after discounts and before
 * tax. They are worked out like those of an invoice, and not from the lines' rounded taxes, so that payments for an
 * order cover its invoice exactly.
 */
export const orderTotals = (lines: LineEntry[], terms: OrderTerms) => {
  const { amounts } = invoiceTotals(
    lines.map(line => ({ ...line, ...lineFigures(line, terms) })),
    terms,
  )
  const { discount, subtotal, taxes, extra_tax_amount, total } = amounts
  return { discount, subtotal, tax: taxes, withheld: extra_tax_amount, total }
}

/**
 * Each line's share of its order, by amounts with tax. If the order costs nothing, all shares are equal. They add up to
 * 1.
 */
export const lineShares = (lines: LineEntry[], terms: OrderTerms) => {
  const amounts = lines.map(line => amountWithTax(line, terms))
  const weights = amounts.some(amount => amount > 0) ? amounts : amounts.map(() => 1)
  const whole = weights.reduce((sum, weight) => sum + weight, 0)
  const unit = 1e12
  let [weighed, given] = [0, 0]
  return weights.map(weight => {
    const part = Math.round(((weighed += weight) / whole) * unit) - given
    given += part
    return part / unit
  })
}

/**
 * Whether a line is sold too cheaply. `limit` is a percentage of the catalog's price for one unit, which is in the company's
 * currency. It is compared with the whole line after its discount, as it is proposed at the order's rate.
 */
export const isBelowPriceFloor = (line: LineEntry, terms: OrderTerms, catalogPrice: number, limit: number) =>
  catalogPrice > 0 &&
  limit > 0 &&
  exactSum([grossOf(line), -discountOf(line, terms), -priceAtRate((catalogPrice * limit) / 100, terms)]) < 0

interface PricedLine extends LineEntry {
  id?: number | string
  itemizable_type?: string | null
  itemizable_id?: number | null
}

/**
 * Whether a line still sells the same for the same as in the stored order. The lowest price does not concern it then,
 * whatever the catalog has come to ask since.
 */
export const isSoldAsBefore = (
  line: PricedLine,
  terms: OrderTerms,
  stored?: Pick<OrderTerms, 'discount_type' | 'currency_rate'> & { items: readonly PricedLine[] },
) => {
  const before = stored?.items.find(({ id }) => id === line.id)
  const [now, then] = [terms, stored].map(order => [order?.discount_type, numberOrZero(order?.currency_rate)])
  return (
    before !== undefined &&
    now.every((term, index) => term === then[index]) &&
    (['itemizable_type', 'itemizable_id'] as const).every(name => (line[name] ?? null) === (before[name] ?? null)) &&
    (['quantity', 'currency_price', 'discount_value'] as const).every(
      name => numberOrZero(line[name]) === numberOrZero(before[name]),
    )
  )
}

/** Uses an offer's percentage as the line's discount. */
export const withOfferedDiscount = (line: LineEntry, { discount_type }: OrderTerms, percent: number): LineEntry =>
  discount_type === 'no'
    ? {}
    : { discount_value: discount_type === 'percentage' ? percent : (grossOf(line) * percent) / 100 }

/** Adds free units without changing the line's amount. */
export const withFreeUnits = (line: LineEntry, units: number): LineEntry => {
  const quantity = numberOrZero(line.quantity) + units
  return { quantity, currency_price: grossOf(line) / quantity }
}
