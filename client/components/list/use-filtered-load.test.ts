/*
 * Checks that filters and page number react to a branch switch, with a page function that merely
 * records its arguments.
 */
import { expect, test } from 'vitest'
import { useBranchStore } from '@/core/stores/branch'
import { fakeServer } from '@/core/testing/fake-server'
import { useFilteredLoad } from './use-filtered-load'

test('a switch of the working branch begins again at page 1, without the branch that was filtered by', async () => {
  fakeServer()
  const asked: unknown[] = []
  const loader = useFilteredLoad(async (page, filters) => asked.push([page, filters]))
  await loader.filter({ branch_id: 1, search: 'box' })
  await loader.load(3)
  useBranchStore().setLocalBranch({ id: 2 })
  // Needs no waiting: the switch calls load, which requests the page synchronously when idle.
  expect(asked.at(-1)).toEqual([1, { search: 'box' }])
})
