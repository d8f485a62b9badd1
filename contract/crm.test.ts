/*
 * Checks how `progressOf` picks the furthest step and the way to it from results given oldest
 * first.
 */
import { expect, test } from 'vitest'
import { progressOf, type CallResult } from './crm'

// `request_quotation` and `contract_fulfilled` are both step 4, so the later one wins.
// `request_invoice` (5) beats `rfc` (3) and turns the way back to the invoice.
test.each<[CallResult[], string | null, string | null]>([
  [[], null, null],
  [['no_answer'], 'contacting', 'invoice'],
  [['call_back', 'not_interested'], 'negotiating', 'invoice'],
  [['rfc', 'call_back'], 'rfc', 'contract'],
  [['request_quotation', 'contract_fulfilled'], 'contract_fulfilled', 'contract'],
  [['rfc', 'request_invoice'], 'request_invoice', 'invoice'],
  [['interested_and_book', 'rfc'], 'interested_and_book', 'contract'],
])('after %j a customer stands at %s on the way of the %s', (results, crm_progress, crm_progress_type) => {
  expect(progressOf(results)).toEqual({ crm_progress, crm_progress_type })
})
