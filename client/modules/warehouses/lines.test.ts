/*
 * Checks the arithmetic behind the lines of notes, their invoices and the totals of the reports,
 * with plain objects in place of loaded notes.
 */
import { transactionItemsToInvoiceLines } from '@contract/stock-transactions'
import { expect, test } from 'vitest'
import { ceilingOf, newLine, returnableLines } from './lines'
import { figuresByType } from './reports/frame'
import type { WsmTransaction } from './store'

const lamp = { id: 1, name: 'Lamp' }
const noteOf = (...lines: object[]) =>
  ({
    items: lines.map(line => ({ ...lamp, transaction: { serial_numbers: [], ...line } })),
  }) as unknown as WsmTransaction

// Both lamp lines of the note add up to 1 + 3 = 4, a limit of 3 lowers that, and a negative limit
// ends at 0. Item 2 is not on the note, so without a limit it has no ceiling.
test.each([
  [lamp, undefined, 4],
  [lamp, 3, 3],
  [{ id: 2 }, -1, 0],
  [{ id: 2 }, undefined, undefined],
])('a line of %o with the limit %s takes at most %s', (item, quantity_limit, most) => {
  expect(ceilingOf(newLine({ item, quantity_limit }), noteOf({ quantity: 1 }, { quantity: 3 }))).toBe(most)
})

// The first line is fully returned and drops out. The second leaves 0.3 - 0.1 = 0.2, which plain
// floating point would miss slightly.
test('a return offers what has not come back yet', () => {
  const note = noteOf({ quantity: 2, bounced_quantity: 2 }, { quantity: 0.3, bounced_quantity: 0.1 })
  expect(returnableLines(note)).toMatchObject([{ item: lamp, quantity: 0.2 }])
})

// Quantities and costs given as strings must become numbers: 2 * 15.5 = 31.
test('a note is billed in numbers, at the cost at which it came', () => {
  const lines = transactionItemsToInvoiceLines([
    { ...lamp, cost: '9', transaction: { quantity: '2.000', oct_avg_cost: '15.50' } },
  ])
  expect(lines).toMatchObject([{ item_id: 1, quantity: 2, price: 15.5, total_amount: 31, currency_cost: 9 }])
})

// Opening stock is 6 + 4 = 10 at a cost of 30 + 10 = 40. The closing balance is 10 + 1 - 3 = 8 at
// 40 + 4 - 12 = 32.
test('the closing balance is what was there and what came, less what left', () => {
  const figures = figuresByType(
    [
      { transaction_type: 'opening_stock', quantity: 6, total_cost: 30, is_in: true },
      { transaction_type: 'transfer_note', quantity: 1, total_cost: 4, is_in: true },
      { transaction_type: 'delivery_note', quantity: 3, total_cost: 12, is_in: false },
    ],
    { stock_after: 4, total_cost: 10 },
  )
  expect([figures[0], figures.at(-1)]).toMatchObject([
    { quantity: 10, total_cost: 40 },
    { quantity: 8, total_cost: 32 },
  ])
})
