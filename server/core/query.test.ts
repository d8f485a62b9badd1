import { expect, test } from 'vitest'
import { readQuery } from './query'

test.each([
  ['a[]=1&a[]=2&b[c][d]=3&e[0][f]=4', { a: ['1', '2'], b: { c: { d: '3' } }, e: [{ f: '4' }] }],
  ['__proto__[admin]=1&a[constructor][prototype][admin]=1', {}],
  ['ids[]=1&ids[length]=4000000000&ids[4000000000]=2', { ids: ['1', '4000000000', '2'] }],
])('reads %s', (text, read) => {
  expect(readQuery(new URLSearchParams(text))).toEqual(read)
})
