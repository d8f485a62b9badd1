/*
 * Checks the ready-made markup against what the builder needs from it, and runs once for sections
 * and once for components.
 */
import { markupCleaner } from '@contract/page-markup'
import { parseFragment, serialize } from 'parse5'
import { expect, test } from 'vitest'
import { presetComponents } from './preset-components'
import { sectionGroups } from './sections'

const sections = (await Promise.all(Object.values(sectionGroups).map(load => load()))).flatMap(group => group.default)
const components = Object.values(presetComponents).flat()

test.each([
  ['section', sections, 70],
  ['component', components, 19],
])('each %s is one element with a name of its own, and is stored as it is', (_, pieces, count) => {
  // A repeated name makes the set smaller than the count. Adding a piece means raising the count
  // above.
  expect(new Set(pieces.map(({ name }) => name)).size).toBe(count)
  for (const { name, markup } of pieces) {
    const root = parseFragment(markup)
    expect([name, root.childNodes.length, markupCleaner()(markup)]).toEqual([name, 1, serialize(root)])
  }
})
