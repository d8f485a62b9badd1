import { expect, test } from 'vitest'
import { bracketsAgainst } from './brackets'

test.each([
  ['عقد توريد (A4)', 'rtl', []],
  ['Copy Paper (box of 500)', 'rtl', [11, 22]],
  ['Copy Paper (box of 500)', 'ltr', []],
  ['حبر (أسود)', 'ltr', [4, 9]],
] as const)('of "%s" on a page from %s the brackets %j turn', (text, direction, turned) =>
  expect(bracketsAgainst(text, direction)).toEqual(turned),
)
