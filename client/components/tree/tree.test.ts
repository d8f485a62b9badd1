import { expect, test, vi } from 'vitest'
import type { Id } from '@/core/crud'
import { useLazyTree } from './use-lazy-tree'

const openTree = async (accordion = false) => {
  const parents: Record<number, Id> = { 1: -1, 2: -1, 11: 1, 21: 2 }
  const load = vi.fn(async (parent: Id) =>
    Object.keys(parents).flatMap(id => (parents[+id] === parent ? [{ id: +id }] : [])),
  )
  const tree = useLazyTree({ load, isLeaf: ({ id }) => id > 9, accordion })
  await tree.refresh()
  const shown = () => tree.lines.value.map(({ node }) => node.id)
  const click = (id: number) => tree.toggle(tree.lines.value.find(({ node }) => node.id === id)!)
  return { tree, parents, load, shown, click }
}

test('a level is loaded once, and again after a failure', async () => {
  const { load, shown, click } = await openTree(true)
  load.mockRejectedValueOnce(undefined)
  for (const id of [1, 1, 11, 2, 1]) await click(id)
  expect(shown()).toEqual([1, 11, 2])
  expect(load.mock.calls.flat()).toEqual([-1, 1, 1, 2])
})

test('after a change a node stands where the server has it, also under a level that was closed', async () => {
  const { tree, parents, shown, click } = await openTree()
  for (const id of [1, 2, 2]) await click(id)
  parents[11] = 2
  await tree.refresh()
  await click(2)
  expect(shown()).toEqual([1, 2, 11, 21])
})

test('the answer under earlier filters does not replace a later one', async () => {
  const { tree, load, shown } = await openTree()
  let answer!: (nodes: { id: number }[]) => void
  load.mockReturnValueOnce(new Promise(resolve => (answer = resolve)))
  const earlier = tree.refresh()
  await tree.refresh()
  answer([{ id: 7 }])
  await earlier
  expect(shown()).toEqual([1, 2])
})
