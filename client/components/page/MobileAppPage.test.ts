/*
 * Mounts the page and calls the handler that it registered for the phone's back button, first with
 * two dialogs open, then with none. Each press should do exactly one thing: close a dialog, go
 * back or leave the app.
 */
import { expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { platform } from '@/core/platform'
import { mount } from '@/core/testing/mount'
import MobileAppPage from './MobileAppPage.vue'

it("closes the topmost dialog at the phone's back button, then goes back, then leaves the app", () => {
  let press = () => {}
  vi.spyOn(platform, 'onBackButton').mockImplementation(pressed => ((press = pressed), () => {}))
  const exit = vi.spyOn(platform, 'exitApp')
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: {} }] })
  const back = vi.spyOn(router, 'back')
  mount(MobileAppPage, {}, {}, router)
  // Reads `closed` only when it is called, so it may stand above that declaration.
  const done = () => [closed.length, back.mock.calls.length, exit.mock.calls.length]

  // A memory history does not touch the window's `history.state`, so the test itself sets there
  // whether a page lies behind.
  history.replaceState({ back: '/home' }, '')
  const closed: string[] = []
  for (const name of ['lower', 'upper']) {
    const dialog = document.createElement('div')
    dialog.className = 'n-modal-container'
    // The second button removes a chosen tag from a field.
    dialog.innerHTML =
      '<button class="n-base-close n-card-header__close"></button><button class="n-base-close"></button>'
    dialog.querySelector('button')!.onclick = () => (closed.push(name), dialog.remove())
    document.body.append(dialog)
  }
  press()
  expect(closed).toEqual(['upper'])
  press()
  press()
  expect(done()).toEqual([2, 1, 0])
  history.replaceState({ back: null }, '')
  press()
  expect(done()).toEqual([2, 1, 1])
})
