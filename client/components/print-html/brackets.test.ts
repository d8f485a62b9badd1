/*
 * Checks which brackets need turning for a page's direction, and how a text is split at its
 * direction marks.
 */
import { expect, test } from 'vitest'
import { bracketsAgainst, separateMarks } from './brackets'

// The numbers are places in the text: 11 and 22 are the brackets around English words on an Arabic
// page.
test.each([
  ['عقد توريد (A4)', 'rtl', []],
  ['Copy Paper (box of 500)', 'rtl', [11, 22]],
  ['Copy Paper (box of 500)', 'ltr', []],
  ['حبر (أسود)', 'ltr', [4, 9]],
] as const)('of "%s" on a page from %s the brackets %j turn', (text, direction, turned) =>
  expect(bracketsAgainst(text, direction)).toEqual(turned),
)

test('marks of direction stand beside the words that they hold', () => {
  const cell = document.createElement('td')
  cell.textContent = 'رقم \u2068ورق A4\u2069.'
  separateMarks(cell)
  expect([...cell.childNodes].map(({ textContent }) => textContent)).toEqual([
    'رقم ',
    '\u2068',
    'ورق A4',
    '\u2069',
    '.',
  ])
})
