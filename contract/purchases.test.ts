/*
 * Works through purchase arithmetic with small figures, from the amounts of a single line to the
 * totals of a document, the landed unit costs and the goods still to receive. The later tests bill
 * an order in parts, where each invoice depends on what the earlier ones have taken. Shared lines
 * and terms are spread into new objects, so the cases do not affect each other.
 */
import { expect, test } from 'vitest'
import { sumMoney } from './money'
import {
  allocateExtraCostToItems,
  invoiceForPart,
  linesToReceive,
  purchaseLineAmounts,
  purchaseTotals,
  type BilledPart,
} from './purchases'

const line = (id: number, price: number, quantity: number, discount_amount = 0) => ({
  id,
  price,
  quantity,
  discount_amount,
})
/**
 * After discounts the lines are worth 20 and 16, so they bear extra costs in the ratio 20 to 16.
 */
const pair = [line(1, 10, 2), line(2, 5, 4, 4)]

test.each([
  ['by value', pair, 9, 1, { 1: 12.5, 2: 5 }],
  ['an extra is not converted again', pair, 9, 2, { 1: 22.5, 2: 9 }],
  ['without an extra', pair, 0, 2, { 1: 20, 2: 8 }],
  ['each part is rounded', [line(1, 10, 3, 1)], 10, 1, { 1: 13 }],
  ['a line of no quantity', [line(1, 10, 0, 2), line(2, 5, 2)], 4, 1, { 1: 10, 2: 7 }],
  ['free goods share by quantity', [line(1, 0, 1), line(2, 0, 3)], 8, 1, { 1: 2, 2: 2 }],
  ['nothing to bear it', [line(1, 10, 0)], 8, 1, { 1: 10 }],
])('landed costs: %s', (_, lines, extra, rate, costs) => {
  expect(allocateExtraCostToItems(lines, extra, rate)).toEqual(costs)
})

test('a line is discounted first and taxed on the rest, and one of no quantity has figures', () => {
  const terms = { price: 50, percentage_discount: true, discount_value: 10, percentage_tax: true, tax_value: 20 }
  expect(purchaseLineAmounts({ ...terms, quantity: 4 }, 2)).toMatchObject({
    total_amount: 200,
    discount_amount: 20,
    tax_amount: 36,
    taxed_price: 54,
    currency_taxed_price: 108,
  })
  // With no quantity to divide by, the fixed tax of 5 adds nothing to the unit price.
  expect(purchaseLineAmounts({ price: 50, quantity: 0, tax_value: 5 }).taxed_price).toBe(50)
})

test('a document adds its costs and its extra tax', () => {
  const document = { discount_value: 5, shipping_cost: 3, other_cost: 2, extra_tax: 'services' as const }
  const advance = { percentage_adv_payment: true, adv_payment_value: 50, currency_rate: 2 }
  const totals = purchaseTotals({ ...document, ...advance }, [
    { price: 50, quantity: 2, discount_value: 10, tax_value: 14 },
  ])
  // The extra tax is 3% of 100 - 15. The converted discount leaves out the document's own 5, so it
  // is 10 * 2.
  expect(totals).toMatchObject({ total_discount: 15, extra_tax_amount: 2.55, total: 106.55, currency_discount: 20 })
  // Half of 106.55 is rounded to 53.28 before it is converted, hence 106.56 and not 106.55.
  expect(totals).toMatchObject({ adv_payment_amount: 53.28, currency_adv_payment: 106.56 })
})

test('the total is what the sums on the document add up to', () => {
  const line = { price: 10.33, quantity: 1, percentage_discount: true, discount_value: 7.5 }
  const totals = purchaseTotals({ currency_rate: 1 }, [{ ...line, percentage_tax: true, tax_value: 14 }])
  // Rounding only at the end would give 10.89, but 10.33 - 0.77 + 1.34 is 10.90.
  expect(totals).toMatchObject({ subtotal: 10.33, total_discount: 0.77, total_tax: 1.34, total: 10.9 })
})

test('only goods that are still to come are received, at costs that all lines have shared', () => {
  const item = { is_service: false }
  const items = [
    { ...line(1, 10, 2), item, processed_quantity: '2.000' },
    { ...line(2, 20, 1, 2), item },
    { ...line(3, 0, 5), item, processed_quantity: 6 },
    { ...line(4, 0, 1), item: { is_service: true } },
  ]
  const document = { items, shipping_cost: 3, other_cost: 0.8, currency_rate: 2 }
  const limits = { source_line_id: 2, item, quantity: 1, quantity_limit: 1, expires_at: null }
  expect(linesToReceive(document)).toEqual([{ ...limits, custom_price: 39.6, custom_cost: 39.6 }])
  // A total discount of a tenth makes all goods a tenth cheaper.
  const discounted = { ...document, shipping_cost: 0, other_cost: 0, discount_amount: 3.8 }
  expect(linesToReceive(discounted)).toEqual([{ ...limits, custom_price: 32.4, custom_cost: 32.4 }])
})

const order = { currency: 'EGP', shipping_cost: 0, other_cost: 0 }
const third = { item_id: 1, price: 10, quantity: 3 }

test.each([
  ['costs and an overall discount', { ...order, shipping_cost: 100, other_cost: 0.01, discount_value: 10 }, [third]],
  ['a discount and a tax of the line', order, [{ ...third, discount_value: 10, tax_value: 0.1 }]],
  ['three decimals', { ...order, currency: 'JOD', shipping_cost: 1, discount_value: 0.01 }, [third]],
  ['rates', { ...order, percentage_discount: true, discount_value: 10, extra_tax: 'supplies' as const }, [third]],
  ['one item at two prices', order, [third, { ...third, price: 7 }]],
])('the invoices for an order in parts add up to it: %s', (_, terms, items) => {
  const billed: BilledPart[] = []
  // Two lines of 3 make 6 units, and the third delivery of 2 takes the last unit at 10 and the
  // first at 7.
  const totals = [1, 1, ...(items.length > 1 ? [2, 2] : [1])].map(quantity => {
    const part = invoiceForPart({ ...terms, items, billed }, [{ item_id: 1, quantity }])
    const document = { ...part.terms, currency: terms.currency }
    const lines = part.items.map(({ terms: own }) => ({ item_id: 1, ...own, ...purchaseLineAmounts(own) }))
    const { discount_amount, total } = purchaseTotals(document, lines)
    // Later parts subtract these calculated amounts, so the last invoice can take the remainder:
    // shipping of 100 is split into 33.33, 33.33 and 33.34.
    billed.push({ ...part.terms, discount_amount, items: lines })
    return total
  })
  expect(sumMoney(totals, terms.currency)).toBe(purchaseTotals(terms, items).total)
})

test('goods take the share of the costs that their landed costs have taken, a rest that was billed early stays paid', () => {
  const items = pair.map(line => ({ ...line, item_id: line.id, discount_value: line.discount_amount }))
  const costs = { ...order, shipping_cost: 90, other_cost: 9, items }
  // One unit has a net value of 4 out of 36, so it takes a ninth of 90 and of 9.
  expect(invoiceForPart(costs, [{ item_id: 2, quantity: 1 }])).toMatchObject({
    items: [{ terms: { quantity: 1, price: 5, discount_value: 1 } }],
    terms: { shipping_cost: 10, other_cost: 1 },
  })
  const early = { shipping_cost: 90, other_cost: 0, discount_amount: 0, items: [{ ...items[0], tax_amount: 0 }] }
  // These goods complete the order, so each cost is what is left of it: nothing of the shipping,
  // and all 9 of the other cost.
  const rest = invoiceForPart({ ...costs, billed: [early] }, [{ item_id: 2, quantity: 4 }])
  expect(rest.terms).toMatchObject({ shipping_cost: 0, other_cost: 9 })
})
