/*
 * Follows the slot of `handOver` through real navigations in a router with memory history: filled
 * on opening, emptied by taking or by leaving.
 */
import { expect, test } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { handOver } from './hand-over'

const page = (name: string) => ({ path: `/${name}`, name, component: {} })

test('a form takes once what was prepared for it, and no later one what it has left', async () => {
  const router = createRouter({ history: createMemoryHistory(), routes: ['list', 'form', 'other', 'away'].map(page) })
  // Opening "other" ends on "away", so the name differs from the one asked for and the values are
  // dropped.
  router.beforeEach(({ name }) => name !== 'other' || { name: 'away' })
  const { slot, take, open } = handOver<{ items: number[] }, null>(null)
  const prepared = { items: [1] }

  await open(router, prepared, { name: 'form' })
  // This later change must not arrive, because opening stored a copy.
  prepared.items.push(2)
  expect([take(), take()]).toEqual([{ items: [1] }, null])

  await open(router, prepared, { name: 'form' })
  await router.push({ name: 'list' })
  expect(slot.value).toBeNull()

  await open(router, prepared, { name: 'other' })
  expect(slot.value).toBeNull()

  // A document that is prepared on a form page is not lost when that page is left for the next form.
  await open(router, prepared, { name: 'form' })
  // The first opening's hook finds a different object in the slot, so it only removes itself.
  await open(router, { items: [3] }, { name: 'list' })
  expect(take()).toEqual({ items: [3] })
})
