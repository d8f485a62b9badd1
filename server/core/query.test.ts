/*
 * Checks that form fields and JSON become plain values without reserved names.
 */
import { expect, test } from 'vitest'
import { parseJson, readQuery } from './query'

// In a list, `length` and 4000000000 are no acceptable places, so their values are appended.
test.each([
  ['a[]=1&a[]=2&b[c][d]=3&e[0][f]=4', { a: ['1', '2'], b: { c: { d: '3' } }, e: [{ f: '4' }] }],
  ['__proto__[admin]=1&a[constructor][prototype][admin]=1', {}],
  ['ids[]=1&ids[length]=4000000000&ids[4000000000]=2', { ids: ['1', '4000000000', '2'] }],
])('reads %s', (text, read) => {
  expect(readQuery(new URLSearchParams(text))).toEqual(read)
})

test('JSON from outside holds only texts that can be stored, and no reserved names', () => {
  // The last name becomes reserved only once its null character is removed, so names are checked
  // after cleaning.
  const text = String.raw`{"a\u0000": ["\ud83d", "😀"], "\ude00": 1, "__pro\u0000to__": {"admin": 1}}`
  expect(parseJson(text)).toEqual({ a: ['\ufffd', '😀'], '\ufffd': 1 })
})
