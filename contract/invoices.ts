import { extraTaxRates, type ExtraTax } from './extra-tax'
import { closing, subtotalOf, type Amounts, type LeftOfSale } from './invoice-returns'
import { decimalsOf, roundMoney, spreadMoney, sumMoney } from './money'
import { numberOrZero, valueCasts } from './values'

/** The four series of sales documents. */
export const invoiceTypes = ['invoices', 'bounce_invoice', 'credit_note_invoice', 'quotations'] as const
export type InvoiceType = (typeof invoiceTypes)[number]

/** What takes back a part of a sale. */
export const returnTypes = ['bounce_invoice', 'credit_note_invoice'] as const

export const isReturn = (type: string) => returnTypes.some(known => known === type)

/**
 * The warehouse note that follows a published document. A quotation moves nothing, and neither does an invoice for
 * maintenance or its return: they name devices that stand at the customer's already.
 */
export const noteTypeOf = ({ type, target_type }: { type: string; target_type?: string }) => {
  if (target_type === 'maintenance') return undefined
  return type === 'invoices' ? 'delivery_note' : isReturn(type) ? 'refund_note' : undefined
}

export const invoiceTaxTypes = ['percentage', 'no', 'flat_rate_total', 'percentage_total'] as const
export const invoiceDiscountTypes = ['no', 'flat_rate', 'percentage', 'flat_rate_total', 'percentage_total'] as const

/** Whether each line has a tax, or a discount, of its own to be entered. */
export const isPerLine = (type: string) => !['no', 'flat_rate_total', 'percentage_total'].includes(type)

export const invoiceState = (invoice: { is_canceled?: boolean; is_draft?: boolean }) =>
  invoice.is_canceled ? 'canceled' : invoice.is_draft ? 'draft' : 'published'

/** The settings from which a new document takes its issuer. */
export const issuerSettings = {
  from_name: 'issuer_name',
  from_email: 'issuer_email',
  from_phone: 'phone_number',
  from_address: 'issuer_address',
} as const

/** A document as people name it: its branch, and its number there. */
export const invoiceNumber = (invoice: { branch_id: number; display_id: number }) =>
  `${invoice.branch_id}-${invoice.display_id}`

export const jointPaymentLimit = 50

type Entered = number | string | null

/** What a document says about all of its lines. */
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
  /** Of a return or credit note: what of its invoice has not been taken back by others. */
  left?: LeftOfSale | null
}

/** What is entered of a line, in the document's currency. */
export interface InvoiceLineEntry {
  item_id?: number | null
  name?: string | null
  quantity?: Entered
  currency_price?: Entered
  currency_cost?: Entered
  /** At which its cost is given, where that is not the document's rate. */
  currency_rate?: Entered
  discount_value?: Entered
  tax_value?: Entered
  tax_included?: boolean
}

const grossOf = (line: InvoiceLineEntry) => numberOrZero(line.currency_price) * numberOrZero(line.quantity)

const discountOf = (line: InvoiceLineEntry, { discount_type }: InvoiceTerms) => {
  const value = discount_type === 'no' ? 0 : numberOrZero(line.discount_value)
  if (discount_type === 'flat_rate') return value
  return Math.abs(discount_type === 'percentage' ? (grossOf(line) * value) / 100 : value)
}

/**
 * What goods have cost is the same in every currency, so a cost that was given at another rate changes with it. Without
 * a rate it stays: a document that is getting another currency has none until that has been looked up.
 */
export const costAtRate = <Cost extends Entered | undefined>(
  { currency_cost, currency_rate }: { currency_cost?: Cost; currency_rate?: Entered },
  rate: number,
) => {
  const given = numberOrZero(currency_rate)
  if (!given || !rate || given === rate) return currency_cost as Cost
  return valueCasts.number((numberOrZero(currency_cost) * given) / rate, 10)
}

/** What follows from a line's entries, unrounded. Figures without `currency_` are in the company's currency. */
export const invoiceLineFigures = (line: InvoiceLineEntry, terms: InvoiceTerms) => {
  const rate = terms.currency_rate
  const ratio = numberOrZero(line.tax_value)
  const discount = discountOf(line, terms)
  const amount = (grossOf(line) - discount) / (line.tax_included ? 1 + ratio / 100 : 1)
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

/** What percentage of a whole a part is: as short as it can be and still come to that part, in ten decimals at most. */
const percentageOf = (part: unknown, whole: number, currency?: string | null) => {
  const amount = numberOrZero(part)
  if (!amount || !whole) return 0
  for (let decimals = 0; ; decimals++) {
    const percentage = valueCasts.number((amount * 100) / whole, decimals)
    if (decimals === 10 || roundMoney((whole * percentage) / 100, currency) === roundMoney(amount, currency))
      return percentage
  }
}

/** Flat discounts as the percentages that come to the same, so that a part of the goods takes its part of them. */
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
 * A document's figures in its own currency. The subtotal is after the lines' discounts and before tax;
 * total = subtotal − document discount + taxes − withheld tax + shipping.
 */
export const invoiceTotals = (lines: InvoiceLineEntry[], terms: InvoiceTerms) => {
  const rounded = (amount: number) => Number(amount.toFixed(decimalsOf(terms.currency))) || 0
  const sum = <Line>(rows: Line[], of: (line: Line) => number) => rows.reduce((total, line) => total + of(line), 0)
  const figures = lines.map(line => invoiceLineFigures(line, terms))
  const net = sum(figures, line => line.currency_amount)

  const kind = terms.total_discount_type || 'none'
  const value = kind === 'none' ? 0 : numberOrZero(terms.total_discount_value)
  const subtotal = rounded(net)
  const total_discount_amount = rounded(kind === 'flat_rate' ? value : (net * value) / 100)
  const taxes = rounded(sum(figures, line => line.currency_tax_amount))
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
    /** Less the lines' discounts it is the subtotal; without any it is what the prices come to, with the tax that they hold. */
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

/** What each line bears of these totals, so that the lines of a document add up to its foot. */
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
 * The totals as a document holds them: each amount as `currency_…`, and its twin in the company's currency. There too the
 * total is the sum of its parts; what their rounding leaves is a matter of the subtotal.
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
