/*
 * Checks the moments at which a subscription's status changes.
 */
import { expect, test } from 'vitest'
import { statusAt } from './subscriptions'

// Exactly 30 days left is still active, and one hour less is not.
test.each([
  ['2025-07-01T00:00', '2025-06-01T00:00', 'active'],
  ['2025-07-01T00:00', '2025-06-01T01:00', 'expires_month'],
  ['2025-07-01', '2025-07-01T09:00', 'expired'],
  ['', '2025-07-01T09:00', 'expired'],
])('a subscription that ends at "%s" is, at %s, %s', (end, now, status) => {
  expect(statusAt(end, now)).toBe(status)
})
