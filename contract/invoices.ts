import { extraTaxRates, type ExtraTax } from './extra-tax'
import { closing, subtotalOf, type Amounts, type LeftOfSale } from './invoice-returns'
import { decimalsOf, fewestDecimals, roundMoney, spreadMoney, sumMoney } from './money'
import { numberOrZero, valueCasts } from './values'

/** The four series of sales documents. */
export const invoiceTypes = ['invoices', 'bounce_invoice', 'credit_note_invoice', 'quotations'] as const
export type InvoiceType = (typeof invoiceTypes)[number]

/** Documents that take back a part of a sale. */
export const returnTypes = ['bounce_invoice', 'credit_note_invoice'] as const

export const isReturn = (type: string) => returnTypes.some(known => known === type)

/**
 * The type of warehouse note for a published document. Quotations move nothing. Invoices for maintenance and their
 * returns do not either, because the customer already has the devices.
 */
export const noteTypeOf = ({ type, target_type }: { type: string; target_type?: string }) => {
  if (target_type === 'maintenance') return undefined
  return type === 'invoices' ? 'delivery_note' : isReturn(type) ? 'refund_note' : undefined
}

export const invoiceTaxTypes = ['percentage', 'no', 'flat_rate_total', 'percentage_total'] as const
export const invoiceDiscountTypes = ['no', 'flat_rate', 'percentage', 'flat_rate_total', 'percentage_total'] as const

/** Whether each line has its own tax or discount. */
export const isPerLine = (type: string) => !['no', 'flat_rate_total', 'percentage_total'].includes(type)

export const invoiceState = (invoice: { is_canceled?: boolean; is_draft?: boolean }) =>
  invoice.is_canceled ? 'canceled' : invoice.is_draft ? 'draft' : 'published'

/** The settings for the issuer of a new document. */
export const issuerSettings = {
  from_name: 'issuer_name',
  from_email: 'issuer_email',
  from_phone: 'phone_number',
  from_address: 'issuer_address',
} as const

/** The number of an invoice for people: its branch and the number there. */
export const invoiceNumber = (invoice: { branch_id: number; display_id: number }) =>
  `${invoice.branch_id}-${invoice.display_id}`

export const jointPaymentLimit = 50

type Entered = number | string | null

/** The values of a document that apply to all its lines. */
export interface InvoiceTerms {
  currency?: string | null
  currency_rate: number
  tax_type: string
  discount_type: string
  /** "none", "flat_rate", or anything else for a percentage of the subtotal. */
  total_discount_type?: string | null
  total_discount_value?: Entered
  extra_tax?: string | null
  currency_shipping_cost?: Entered
  /** For a return or credit note: the part of its invoice that other documents have not taken back. */
  left?: LeftOfSale | null
}

/** The values that are entered for a line, in the document's currency. */
export interface InvoiceLineEntry {
  item_id?: number | null
  name?: string | null
  quantity?: Entered
  currency_price?: Entered
  currency_cost?: Entered
  /** The exchange rate for its cost, if that differs from the document's. */
  currency_rate?: Entered
  discount_value?: Entered
  tax_value?: Entered
  tax_included?: boolean
}

const grossOf = (line: InvoiceLineEntry) => numberOrZero(line.currency_price) * numberOrZero(line.quantity)

const taxWithin = ({ tax_included, tax_value }: InvoiceLineEntry) =>
  tax_included ? 1 + numberOrZero(tax_value) / 100 : 1

/** The price without the tax that it may contain. */
export const netPriceOf = (line: InvoiceLineEntry) => numberOrZero(line.currency_price) / taxWithin(line)

const discountOf = (line: InvoiceLineEntry, { discount_type }: InvoiceTerms) => {
  const value = discount_type === 'no' ? 0 : numberOrZero(line.discount_value)
  if (discount_type === 'flat_rate') return value
  return Math.abs(discount_type === 'percentage' ? (grossOf(line) * value) / 100 : value)
}

/**
 * Converts a cost to another exchange rate, because the goods themselves cost the same in every currency. Without a
 * rate the cost stays as it is: while a document gets another currency, the new rate is not known yet.
 */
export const costAtRate = <Cost extends Entered | undefined>(
  { currency_cost, currency_rate }: { currency_cost?: Cost; currency_rate?: Entered },
  rate: number,
) => {
  const given = numberOrZero(currency_rate)
  if (!given || !rate || given === rate) return currency_cost as Cost
  return valueCasts.number((numberOrZero(currency_cost) * given) / rate, 10)
}

/** Works out a line from its entries, without rounding. Figures without `currency_` are in the company's currency. */
export const invoiceLineFigures = (line: InvoiceLineEntry, terms: InvoiceTerms) => {
  const rate = terms.currency_rate
  const ratio = numberOrZero(line.tax_value)
  const discount = discountOf(line, terms)
  const amount = (grossOf(line) - discount) / taxWithin(line)
  const tax = terms.tax_type === 'no' ? 0 : (amount * ratio) / 100
  return {
    currency_rate: rate,
    price: numberOrZero(line.currency_price) * rate,
    cost: numberOrZero(line.currency_cost) * rate,
    currency_amount: amount,
    amount: amount * rate,
    currency_discount_amount: discount,
    discount_amount: discount * rate,
    currency_tax_amount: tax,
    tax_amount: tax * rate,
  }
}

/** The percentage that gives this part of a whole. */
const percentageOf = (part: unknown, whole: number, currency?: string | null) => {
  const amount = numberOrZero(part)
  if (!amount || !whole) return 0
  return fewestDecimals((amount * 100) / whole, percentage => (whole * percentage) / 100, currency)
}

/** Converts fixed discounts into percentages with the same result. A part of the goods then gets its share of them. */
export const withSharedDiscounts = <Document extends InvoiceTerms & { items: InvoiceLineEntry[] }>(
  document: Document,
): Document => {
  const { items, currency } = document
  const shared = { ...document }
  if (document.discount_type === 'flat_rate') {
    shared.discount_type = 'percentage'
    shared.items = items.map(line => ({
      ...line,
      discount_value: percentageOf(line.discount_value, grossOf(line), currency),
    }))
  }
  if (document.total_discount_type === 'flat_rate') {
    const { subtotal } = invoiceTotals(items, document).amounts
    shared.total_discount_type = 'percentage'
    shared.total_discount_value = percentageOf(document.total_discount_value, subtotal, currency)
  }
  return shared
}

/**
 * A document's totals in its own currency. The subtotal is after the lines' discounts and before tax; total = subtotal
 * − document discount + taxes − withheld tax + shipping.
 */
export const invoiceTotals = (lines: InvoiceLineEntry[], terms: InvoiceTerms) => {
  const rounded = (amount: number) => Number(amount.toFixed(decimalsOf(terms.currency))) || 0
  const sum = <Line>(rows: Line[], of: (line: Line) => number) => rows.reduce((total, line) => total + of(line), 0)
  const figures = lines.map(line => invoiceLineFigures(line, terms))
  const net = sum(figures, line => line.currency_amount)

  const kind = terms.total_discount_type || 'none'
  const value = kind === 'none' ? 0 : numberOrZero(terms.total_discount_value)
  const discount = kind === 'flat_rate' ? value : (net * value) / 100
  const tax = sum(figures, line => line.currency_tax_amount)
  const [total_discount_amount, taxes] = [rounded(discount), rounded(tax)]
  // Prices that include their tax are charged as they stand: their total is rounded once, and the subtotal takes the rest.
  const subtotal = lines.some(line => line.tax_included)
    ? sumMoney([roundMoney(net - discount + tax, terms.currency), total_discount_amount, -taxes], terms.currency)
    : rounded(net)
  const extra_tax_value = extraTaxRates[terms.extra_tax as ExtraTax] ?? 0
  const extra_tax_amount = rounded((subtotal - total_discount_amount) * extra_tax_value)
  const entered = closing(
    lines,
    {
      subtotal,
      total_discount_amount,
      taxes,
      extra_tax_amount,
      total: 0,
      shipping_cost: rounded(numberOrZero(terms.currency_shipping_cost)),
      discount: rounded(sum(figures, line => line.currency_discount_amount)),
      total_cost: rounded(sum(lines, line => numberOrZero(line.currency_cost) * numberOrZero(line.quantity))),
    },
    terms,
  )
  return {
    items_count: Number(sum(lines, line => numberOrZero(line.quantity)).toFixed(3)),
    /**
     * The value before the lines' discounts. If there are none, it is the sum of the prices, including the tax that
     * they contain.
     */
    items_total: entered.discount
      ? sumMoney([entered.subtotal, entered.discount], terms.currency)
      : rounded(sum(lines, grossOf)),
    extra_tax_value,
    amounts: {
      ...entered,
      total: sumMoney(
        [
          entered.subtotal,
          -entered.total_discount_amount,
          entered.taxes,
          -entered.extra_tax_amount,
          entered.shipping_cost,
        ],
        terms.currency,
      ),
    } satisfies Amounts,
  }
}

/** What one piece of each line comes to after all discounts, without tax and in the document's currency. */
export const netPricesOf = (lines: InvoiceLineEntry[], terms: InvoiceTerms) => {
  const { subtotal, total_discount_amount } = invoiceTotals(lines, terms).amounts
  const kept = subtotal ? 1 - total_discount_amount / subtotal : 1
  return lines.map(line => (invoiceLineFigures(line, terms).currency_amount * kept) / numberOrZero(line.quantity))
}

/**
 * What a credit note proposes: whoever gives back less for a piece than was paid for it lowers its price, and the
 * customer keeps the goods. Prices that were rounded differ by less than a hundredth.
 */
export const lowersPriceOnly = (given: number, paid: number) => given < 0.99 * paid

/** Each line's share of these totals. The shares add up exactly to the totals of the document. */
export const lineShares = (
  lines: InvoiceLineEntry[],
  terms: InvoiceTerms,
  { subtotal, taxes, discount }: Pick<Amounts, 'subtotal' | 'taxes' | 'discount'> = invoiceTotals(lines, terms).amounts,
) => {
  const figures = lines.map(line => invoiceLineFigures(line, terms))
  const share = (total: number, by: `currency_${'amount' | 'tax_amount' | 'discount_amount'}`) =>
    spreadMoney(
      total,
      figures.map(line => line[by]),
      terms.currency,
    )
  const amounts = share(subtotal, 'currency_amount')
  const [taxed, discounts] = [share(taxes, 'currency_tax_amount'), share(discount, 'currency_discount_amount')]
  return lines.map((_, index) => ({ amount: amounts[index], tax: taxed[index], discount: discounts[index] }))
}

/**
 * The totals in the form in which a document stores them: each amount as `currency_…`, and without that prefix in the
 * company's currency. There too the parts must add up to the total, so the subtotal takes the difference from rounding.
 */
export const totalFields = (lines: InvoiceLineEntry[], terms: InvoiceTerms, inBase = (amount: number) => amount) => {
  const { amounts, extra_tax_value } = invoiceTotals(lines, terms)
  const { left } = terms
  const worthOf = (name: keyof Amounts) =>
    left && amounts[name] === left.amounts[name] ? left.worths[name] : inBase(amounts[name] * terms.currency_rate)
  const names = Object.keys(amounts) as (keyof Amounts)[]
  const worths = Object.fromEntries(names.map(name => [name, worthOf(name)])) as Amounts
  worths.subtotal = subtotalOf(worths)
  const pairs = names.flatMap(name => [
    [`currency_${name}`, amounts[name]],
    [name, worths[name]],
  ])
  return { ...(Object.fromEntries(pairs) as Amounts & Record<`currency_${keyof Amounts}`, number>), extra_tax_value }
}
