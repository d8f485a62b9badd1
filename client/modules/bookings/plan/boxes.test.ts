/*
 * Checks that `resized` moves only the pulled edges and keeps the box within the plan and above
 * its smallest size.
 */
import { expect, test } from 'vitest'
import { resized } from './boxes'

/**
 * The right edge is at 300 and the lower one at 200, which the expected sizes build on: 300 - 70 =
 * 230.
 */
const box = { x: 100, y: 100, width: 200, height: 100 }

test.each([
  ['the left edge leaves the right one where it is', [-1, 0], [-30, 9], { x: 70, width: 230 }],
  ['no edge leaves the plan', [-1, -1], [-500, -500], { x: 0, width: 300, y: 0, height: 200 }],
  ['a box stays large enough for its guests', [1, -1], [-500, 500], { width: 150, y: 120, height: 80 }],
] as const)('%s', (_, edges, by, changed) => {
  expect(resized(box, [...edges], [...by])).toEqual({ ...box, ...changed })
})
