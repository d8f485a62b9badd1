import { expect, test } from 'vitest'
import {
  allocateExtraCostToItems,
  costsForPart,
  linesToReceive,
  overallTermsForPart,
  purchaseLineAmounts,
  purchaseTotals,
  termsForPart,
} from './purchases'

const line = (id: number, price: number, quantity: number, discount_amount = 0) => ({
  ...{ id, price, quantity, discount_amount },
})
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
    ...{ total_amount: 200, discount_amount: 20, tax_amount: 36, taxed_price: 54, currency_taxed_price: 108 },
  })
  expect(purchaseLineAmounts({ price: 50, quantity: 0, tax_value: 5 }).taxed_price).toBe(50)
})

test('a document adds its costs and its extra tax', () => {
  const document = { discount_value: 5, shipping_cost: 3, other_cost: 2, extra_tax: 'services' as const }
  const advance = { percentage_adv_payment: true, adv_payment_value: 50, currency_rate: 2 }
  const totals = purchaseTotals({ ...document, ...advance }, [
    { price: 50, quantity: 2, discount_value: 10, tax_value: 14 },
  ])
  expect(totals).toMatchObject({ total_discount: 15, extra_tax_amount: 2.55, total: 106.55, currency_discount: 20 })
  expect(totals).toMatchObject({ adv_payment_amount: 53.275, currency_adv_payment: 106.55 })
})

test('only goods that are still to come are received, at costs that all lines have shared', () => {
  const item = { is_service: false }
  const items = [
    { ...line(1, 10, 2), item, processed_quantity: '2.000' },
    { ...line(2, 20, 1, 2), item },
    { ...line(3, 0, 5), item, processed_quantity: 6 },
    { ...line(4, 0, 1), item: { is_service: true } },
  ]
  expect(linesToReceive({ items, shipping_cost: 3, other_cost: 0.8, currency_rate: 2 })).toEqual([
    { item, quantity: 1, quantity_limit: 1, custom_price: 39.6, custom_cost: 39.6, expires_at: null },
  ])
})

test('half of a line gets half of its discount in money, and the same rate of tax', () => {
  const ordered = { price: 10, quantity: 8, discount_value: 6, percentage_tax: true, tax_value: 14 }
  expect(termsForPart(ordered, 4)).toMatchObject({ quantity: 4, discount_value: 3, tax_value: 14 })
})

test.each([
  ['all goods', pair, [2, 4], 90, 9],
  ['those worth 4 of 36', pair, [0, 1], 10, 1],
  ['a third of goods that cost nothing', [line(1, 0, 3)], [1], 30, 3],
])("the invoice for %s takes their share of the order's costs", (_, items, quantities, shipping_cost, other_cost) => {
  const part = items.map((line, index) => ({ line, quantity: quantities[index] }))
  expect(costsForPart({ items, shipping_cost: 90, other_cost: 9 }, part)).toEqual({ shipping_cost, other_cost })
})

test.each([
  ['in money', { discount_value: 100 }],
  ['in percent', { discount_value: 10, percentage_discount: true }],
])('the invoices for the parts of an order with an extra tax and a discount %s add up to it', (_, discount) => {
  const goods = { price: 100, quantity: 10 }
  const order = { ...discount, extra_tax: 'supplies' as const, items: [goods] }
  const totals = [4, 6].map(quantity => {
    const part = [termsForPart(goods, quantity)]
    return purchaseTotals(overallTermsForPart(order, part), part).total
  })
  expect(totals).toEqual([expect.closeTo(363.6), expect.closeTo(545.4)])
})
