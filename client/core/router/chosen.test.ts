/*
 * Plays moves through the browser's history to check when a choice is restored and where it is
 * stored.
 */
import { beforeEach, expect, test } from 'vitest'
import { nextTick } from 'vue'
import { useChosen } from './chosen'

const enter = (entry: object) => {
  // Replacing an entry fires no `popstate`, so it is sent by hand to discard the choices read from
  // the previous entry.
  history.replaceState(entry, '')
  dispatchEvent(new PopStateEvent('popstate'))
}
beforeEach(() => enter({ position: 1 }))

test('a choice is there again on the way back, once; what opens later begins anew', async () => {
  useChosen('tab', 'all').value = 'done'
  // The watcher writes the choice into the entry only after this tick.
  await nextTick()
  const left = history.state
  enter({ position: 2 })
  expect(useChosen('tab', 'all').value).toBe('all')
  enter(left)
  expect([useChosen('tab', 'all').value, useChosen('tab', 'all').value]).toEqual(['done', 'all'])
})

test('nothing is written into the entry of another page', async () => {
  const tab = useChosen('tab', 'all')
  enter({ position: 2 })
  tab.value = 'done'
  await nextTick()
  expect(history.state).toEqual({ position: 2 })
})
