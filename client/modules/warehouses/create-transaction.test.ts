/*
 * Mounts the page for a new note with a router in memory and checks that the header button asks
 * before it discards typed text. The same input element is watched through both answers of the
 * dialog.
 */
import { expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { installMixin } from '@/core/mixin'
import { useAuthStore } from '@/core/stores/auth'
import { useDialogsStore } from '@/core/stores/dialogs'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import WsmCreateTransactionPage from './pages/WsmCreateTransactionPage.vue'

test('the way back from a new note asks before it drops what was typed', async () => {
  fakeServer()
  const Page = defineComponent(() => {
    vi.spyOn(useAuthStore(), '$can').mockReturnValue(true)
    return () => h(WsmCreateTransactionPage)
  })
  const routes = [
    { path: '/:transaction_type', component: Page },
    { path: '/warehouses/all', name: 'wsm_warehouses', component: Page },
  ]
  const router = createRouter({ history: createMemoryHistory(), routes })
  await router.push('/opening_stock')
  const { root } = mount(Page, {}, {}, router, installMixin)
  // The field may appear some time after mounting, so the test polls for it and gets the element
  // itself back.
  const notes = await vi.waitUntil(() => root.querySelector<HTMLInputElement>('input[name="notes"]'))
  notes.dispatchEvent(new Event('pointerdown', { bubbles: true }))
  Object.assign(notes, { value: 'Fifty lines' }).dispatchEvent(new Event('input', { bubbles: true }))

  // The click has to open the dialog synchronously, as its answer is taken from the first item at
  // once. The timeout lets pending promises settle before the next expectation.
  const goBack = (answer: 'accept' | 'decline') => {
    root.querySelector<HTMLElement>('header button')!.click()
    useDialogsStore().items[0][answer]!()
    return new Promise(done => setTimeout(done))
  }
  // Declining comes first because accepting removes the field.
  await goBack('decline')
  expect(notes.isConnected).toBe(true)
  await goBack('accept')
  expect(notes.isConnected).toBe(false)
})
