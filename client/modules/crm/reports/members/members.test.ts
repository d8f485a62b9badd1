/*
 * Checks the shares of a working day and the amounts on the lines by customer.
 */
import { expect, test } from 'vitest'
import { clientLines } from './client-lines'
import { workingDayParts } from './daily-overview'

// In the second case, 7.5 hours of calls and one of break exceed the eight hours by half an hour,
// hence -6.25.
test.each([
  [0, [0, 12.5, 87.5]],
  [27_000, [93.75, 12.5, -6.25]],
])('%i seconds of calls in a working day', (duration, shares) => {
  const parts = workingDayParts({ callsDurations: [{ creation_hour: 9, creation_minute: 0, duration }] })
  expect(parts.map(({ share }) => share)).toEqual(shares)
})

test("a customer's collection is less his tax, and what remains less his discounts", () => {
  const sale = (customer_id: number, tax_total: number, total_due: number) => ({
    representative_id: 7,
    customer_id,
    total_sales: 1000,
    tax_total,
    total_due,
  })
  // Member 8 has no entries and so gets no line. Customer 2 comes first because payments are read
  // before sales.
  const lines = clientLines({
    members: { data: [{ id: 8 }, { id: 7 }] } as never,
    clients: [],
    sales: [sale(1, 14, 30), sale(2, 70, 200), sale(1, 6, 20)],
    payments: [{ representative_id: 7, customer_id: 2, total_sales: 1000, total_collection: 500, total_discount: 30 }],
  })
  expect(lines).toMatchObject([
    { collection: 430, sales: 1000, tax: 70, discount: 30, remaining: 170 },
    { collection: -20, sales: 2000, tax: 20, discount: 0, remaining: 50 },
  ])
})
