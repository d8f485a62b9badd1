/*
 * Checks that the rounded amounts of a sales document add up, in its own currency and in the
 * company's, and that returns take back exactly what was sold. Documents are built from line
 * entries and terms by the functions under test. For returns, what is left of the sale is worked
 * out anew from all earlier ones before the next is priced, so the order of the calls matters.
 */
import { expect, test } from 'vitest'
import { leftOfSale, linesLeft, type ReturnedLine } from './invoice-returns'
import {
  invoiceTotals,
  lineShares,
  totalFields,
  withSharedDiscounts,
  type InvoiceLineEntry,
  type InvoiceTerms,
} from './invoices'
import { roundMoney } from './money'
import { sumOf } from './values'

const plain: InvoiceTerms = { currency: 'EGP', currency_rate: 1, tax_type: 'percentage', discount_type: 'no' }
const percent = { discount_type: 'percentage' }
const included = { tax_included: true, tax_value: 14, currency_price: 114 }

// Each case overrides one piece at 1000 and the plain terms. With the tax included, 999.99 less
// 10% is 899.991, so the total is 899.99 and the subtotal is what 110.53 of tax leaves, 789.46.
// Rounded by itself it would be 789.47, a cent too much. In the case with everything, tax is due
// on 900, before the document's discount, but the withheld 1% on 855, after it.
test.each<[string, InvoiceLineEntry, Partial<InvoiceTerms>, object]>([
  ['tax included', included, {}, { subtotal: 100, taxes: 14, total: 114 }],
  [
    'tax included in what a discount leaves',
    { ...included, currency_price: 999.99, discount_value: 10 },
    percent,
    { subtotal: 789.46, taxes: 110.53, total: 899.99 },
  ],
  ['a broken ratio', { ...included, tax_value: 14.5, currency_price: 114.5 }, {}, { subtotal: 100, taxes: 14.5 }],
  ['all of it off', { ...included, discount_value: 100 }, percent, { subtotal: 0, discount: 114, total: 0 }],
  ['a flat discount', { discount_value: 30, tax_value: 10 }, { discount_type: 'flat_rate' }, { total: 1067 }],
  ['a leftover line discount', { discount_value: 30 }, {}, { discount: 0, total: 1000 }],
  ['a leftover document discount', {}, { total_discount_type: 'none', total_discount_value: 5 }, { total: 1000 }],
  ['no tax', { tax_value: 14 }, { tax_type: 'no' }, { taxes: 0, total: 1000 }],
  ['withheld tax', {}, { extra_tax: 'services' }, { extra_tax_amount: 30, total: 970 }],
  [
    'everything at once',
    { discount_value: 10, tax_value: 14 },
    {
      ...percent,
      total_discount_type: 'percentage',
      total_discount_value: 5,
      extra_tax: 'supplies',
      currency_shipping_cost: '20',
    },
    { subtotal: 900, total_discount_amount: 45, taxes: 126, extra_tax_amount: 8.55, total: 992.45 },
  ],
  ['just under a half', { currency_price: 1.005 }, {}, { total: 1 }],
  ['fils', { currency_price: 1.125 }, { currency: 'JOD' }, { total: 1.125 }],
])('%s', (_, line, terms, amounts) =>
  expect(invoiceTotals([{ quantity: 1, currency_price: 1000, ...line }], { ...plain, ...terms }).amounts).toMatchObject(
    amounts,
  ),
)

test('the lines show what the foot has rounded', () => {
  const shownOf = (prices: number[]) => {
    const lines = prices.map(currency_price => ({ quantity: 1, currency_price, tax_value: 14 }))
    const { taxes } = invoiceTotals(lines, plain).amounts
    return [taxes, lineShares(lines, plain).map(({ tax }) => tax)]
  }
  expect(shownOf([4061.75])).toEqual([568.64, [568.64]])
  // The exact taxes are 0.035, 14 and 0.035. Rounding both small ones up would show 14.08, so one
  // of them has to give way.
  expect(shownOf([0.25, 100, 0.25])).toEqual([14.07, [0.04, 14, 0.03]])
})

test('every amount has its twin at the rate', () =>
  expect(
    totalFields([{ quantity: 5, currency_price: 6, currency_cost: 2 }], { ...plain, currency_rate: 50 }),
  ).toMatchObject({ currency_total: 30, total: 1500, currency_total_cost: 10, total_cost: 500 }))

// At 33.333 a piece the sale has a subtotal of 100.00, but a single piece comes to 33.33. The
// third return must therefore take 33.34.
test.each<[string, InvoiceLineEntry, Partial<InvoiceTerms>]>([
  ['prices with more decimals than are paid', { currency_price: 33.333, tax_value: 14 }, {}],
  ['tax in the price', { currency_price: 33.33, tax_value: 14, tax_included: true }, {}],
  ['a flat discount on the line', { discount_value: 10, tax_value: 14 }, { discount_type: 'flat_rate' }],
  ['a flat discount on the document', {}, { total_discount_type: 'flat_rate', total_discount_value: 1000 }],
  ['withheld tax at an awkward rate', { currency_price: 3.33 }, { extra_tax: 'services', currency_rate: 48.3719 }],
])('three returns of a unit each take back the whole sale: %s', (_, line, terms) => {
  const priced = (document: InvoiceTerms & { items: (InvoiceLineEntry & { id: number })[] }) => ({
    ...document,
    ...totalFields(document.items, document, amount => roundMoney(amount)),
  })
  const items = [{ id: 1, item_id: 1, quantity: 3, currency_price: 10_000, ...line }]
  const sale = priced({ ...plain, ...terms, items })
  const returns: (typeof sale)[] = []
  for (let unit = 0; unit < 3; unit++) {
    const left = leftOfSale(sale, returns)
    // A fixed discount becomes a percentage first. Otherwise the return of one piece would deduct
    // the whole 1000 again.
    const [open] = linesLeft(withSharedDiscounts(sale).items, left)
    // Passing what is left lets the return that empties the sale take the exact remaining amounts
    // instead of its own rounded ones.
    returns.push(priced({ ...withSharedDiscounts(sale), left, items: [{ ...open, quantity: 1 }] }))
  }
  expect(returns[0].currency_total).toBeCloseTo(sale.currency_total / 3, 1)
  for (const name of ['currency_subtotal', 'currency_taxes', 'currency_total', 'total'] as const)
    expect(sumOf(returns, name), name).toBe(sale[name])
  expect(linesLeft(items, leftOfSale(sale, returns))).toEqual([])
})

test('what a credit note has given back for goods that were kept lowers what they are returned at', () => {
  const document = (items: (InvoiceLineEntry & ReturnedLine & { id?: number })[]) => {
    const shares = lineShares(items, plain)
    // The net amount tells what was charged for a line. Without it, a credit note could not lower
    // the price of what is left.
    return {
      ...plain,
      ...totalFields(items, plain),
      items: items.map((line, at) => ({ ...line, net_amount: shares[at].amount })),
    }
  }
  const chairs = (quantity: number, currency_price: number, more = {}) => ({
    item_id: 1,
    quantity,
    currency_price,
    ...more,
  })
  const sale = document([chairs(1, 100, { id: 1 }), chairs(10, 50, { id: 2 })])
  const kept = { sale_line_id: 2, is_price_only: true }
  const next = (...returns: ReturnType<typeof document>[]) => {
    const lines = linesLeft(sale.items, leftOfSale(sale, returns))
    return [...lines.map(({ currency_price }) => currency_price), invoiceTotals(lines, plain).amounts.total]
  }
  const scratch = document([chairs(1, 20, kept)])
  // The credit of 20 leaves 480 of the second line's 500. All ten chairs are still there, so each
  // is returned at 48.
  expect(next(scratch)).toEqual([100, 48, 580])
  // One chair has come back at the full 50, so 430 is left for nine. A price of 47.78 would give
  // 430.02, hence the third decimal.
  expect(next(scratch, document([chairs(1, 50, { sale_line_id: 2 })]))).toEqual([100, 47.778, 530])
  // What was given back for no line in particular.
  expect(next(document([{ name: 'Delay', quantity: 1, currency_price: 60 }]))).toEqual([90, 45, 540])
})

test("in the company's currency too a document is the sum of its parts", () => {
  const terms = { ...plain, currency_rate: 48.3719, total_discount_type: 'percentage', total_discount_value: 3 }
  for (const currency_price of [1.11, 2.37, 9.99, 77.01]) {
    const line = { quantity: 1, currency_price, tax_value: 14 }
    const document = totalFields([line], terms, amount => roundMoney(amount))
    // At 2.37 the converted total is 127.22, the discount 3.39 and the tax 15.96. The subtotal has
    // to be 114.65, although converting it directly gives 114.64. The outer rounding only removes
    // binary remainders of the sum.
    expect(roundMoney(document.subtotal - document.total_discount_amount + document.taxes)).toBe(document.total)
  }
})
