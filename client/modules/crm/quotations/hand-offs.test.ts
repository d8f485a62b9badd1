/*
 * Checks that the total of a quotation stays right when it is handed over to an order or an
 * invoice.
 */
import { expect, test } from 'vitest'
import { invoicePrefillOf, orderValuesOf, totalOf } from './hand-offs'
import type { CrmCustomerQuotation } from './store'

/**
 * One line is a catalog item with its tax on top, the other a free line with its tax inside the
 * price.
 */
const quotation = {
  id: 7,
  currency: 'USD',
  tax_type: 'flat_rate',
  tax_value: 5,
  discount_type: 'percentage',
  customer: null,
  items: [
    { item_id: 3, item: { id: 3 }, name: 'Desk', quantity: 3, price: 100, discount_value: 10, tax_value: 20 },
    {
      item_id: null,
      item: null,
      name: 'Fitting',
      quantity: 1,
      price: 50,
      discount_value: 0,
      tax_value: 7,
      tax_included: true,
    },
  ],
} as unknown as CrmCustomerQuotation

test('an order takes all lines in the currency of the quotation, with flat taxes as percentages', () => {
  const order = orderValuesOf(quotation, 50)
  expect(order).toMatchObject({ currency: 'USD', currency_rate: 50, tax_type: 'percentage', tax_value: 0 })
  // The desk line is 3 x 100 less 10 percent, so 270, plus 20 tax makes 290. The fitting adds 50,
  // which already contains its tax of 7.
  expect(totalOf(order)).toBe(340)
})

test('a flat tax that is no round percentage comes to the same in an order', () => {
  // A tax of 1000 on 30,000 is 3.333... percent, so rounding it to few decimals would change the
  // total.
  const items = [{ name: 'Lift', quantity: 3, price: 10_000, tax_value: 1000 }]
  expect(totalOf(orderValuesOf({ ...quotation, items } as unknown as CrmCustomerQuotation, 50))).toBe(31_000)
})

test('an invoice takes only items of the catalog, and needs no customer for a free client', () => {
  const invoice = invoicePrefillOf(quotation, 50)
  expect(invoice).toMatchObject({ client_type: 'anonymous', currency: 'USD', items: [{ item_id: 3 }] })
  // Only the desk line remains: 270 plus 20.
  expect(totalOf(invoice)).toBe(290)
})
