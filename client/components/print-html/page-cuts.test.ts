/*
 * Checks with plain numbers, without a laid-out page, where long content is split and how high a
 * slice may be.
 */
import { expect, test } from 'vitest'
import { sliceHeight } from './html-documents'
import { pageCuts } from './page-cuts'

const rows = (count: number, height: number) =>
  Array.from({ length: count }, (_, index) => ({ top: index * height, bottom: (index + 1) * height }))

// In the case with the picture, a cut at 250 would split it, so the cut moves up to 150. That
// splits a row, so it moves on to 100.
test.each([
  ['content without rows fills its pages', 2000, 1260, [], [0, 1260, 2000]],
  ['content of exactly two pages', 2520, 1260, [], [0, 1260, 2520]],
  ['a page ends before the row that it would cut', 1000, 450, rows(10, 100), [0, 400, 800, 1000]],
  [
    'a picture beside a row takes the row along',
    500,
    250,
    [...rows(5, 100), { top: 150, bottom: 300 }],
    [0, 100, 300, 500],
  ],
  ['the white below the last row is no page', 450, 400, rows(4, 100), [0, 400]],
  ['what is higher than a page is cut', 900, 400, [{ top: 0, bottom: 900 }], [0, 400, 800, 900]],
])('%s', (_, height, pageHeight, blocks, cuts) => expect(pageCuts(height, pageHeight, blocks)).toEqual(cuts))

test('the head of a table takes its room on every page that goes on with its rows', () => {
  // From 400 on, the repeated head takes 100 of the 400, so pages end at 700 and 1000. The table
  // ends at 800, so the last page has no head. In the second case a cut at 400 would part the head
  // from its rows, so it moves to 300.
  const head = { top: 100, bottom: 200, end: 800 }
  expect(pageCuts(1200, 400, rows(12, 100), [head])).toEqual([0, 400, 700, 1000, 1200])
  expect(pageCuts(800, 400, rows(8, 100), [{ top: 300, bottom: 400, end: 800 }])).toEqual([0, 300, 700, 800])
})

test('a slice fits between the pictures at the top and the bottom', () => {
  expect([sliceHeight(false, false), sliceHeight(true, true), sliceHeight(false, true)]).toEqual([1260, 1060, 1140])
  // With only the header a slice is 1148 pixels high, and 80 + 711.76 points just fit.
  expect(80 + sliceHeight(true, false) * 0.62).toBeLessThanOrEqual(792)
})
