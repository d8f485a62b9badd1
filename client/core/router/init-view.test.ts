/*
 * Encodes ids as JSON in base64 and checks that only positive whole numbers, or their digits, come
 * back.
 */
import { expect, test } from 'vitest'
import { readInitView } from './init-view'

test.each([
  [31, 31],
  ['31', 31],
  ['1/cancel', undefined],
  [1.5, undefined],
  [-1, undefined],
  [[3], undefined],
  [null, undefined],
])('an address with the id %j opens %s', (id, opened) =>
  expect(readInitView(btoa(JSON.stringify({ id })))?.id).toBe(opened),
)
