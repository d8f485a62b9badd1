import { beforeEach, expect, test, vi } from 'vitest'
import { settings } from '@/core/build'
import { useMessageStore } from '@/core/stores/message'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import { durationText } from './components/duration'
import GooglePicker from './components/GooglePicker.vue'
import { sessionName } from './options'

let server: ReturnType<typeof fakeServer>
beforeEach(() => {
  server = fakeServer()
})

/** Simulates Google's libraries. They load immediately and remember the settings of the picker. */
const playGoogle = () => {
  // The builder's setters write here, so a test can read the key and the token and call the
  // picker's callback itself.
  const built: Record<string, unknown> = {}
  const setVisible = vi.fn()
  class PickerBuilder {
    addView = () => this
    enableFeature = () => this
    /**
     * `void` makes the assigned value undefined, which `Object.assign` ignores. The method thus
     * records the key and returns the builder for the next call in the chain.
     */
    setDeveloperKey = (key: string) => Object.assign(this, void (built.key = key))
    setOAuthToken = (token: string) => Object.assign(this, void (built.token = token))
    setCallback = (callback: unknown) => Object.assign(this, void (built.pick = callback))
    build = () => ({ setVisible })
  }
  const init = vi.fn(() => Promise.resolve())
  Object.assign(window, {
    gapi: { load: (_: string, ready: () => void) => ready(), client: { init, load: () => Promise.resolve() } },
    google: {
      accounts: { oauth2: { initTokenClient: () => ({}) } },
      picker: {
        PickerBuilder,
        DocsView: class {
          setMimeTypes() {}
        },
        DocsUploadView: class {},
        Feature: {},
      },
    },
  })
  // No script is fetched. The load event waits for a microtask, so the code that appends the
  // script can finish first.
  vi.spyOn(document.head, 'append').mockImplementation(script =>
    queueMicrotask(() => (script as HTMLElement).dispatchEvent(new Event('load'))),
  )
  return { built, setVisible, init }
}

test('files are picked from Drive, whose libraries load once and only where they are set up', async () => {
  // Has to run before the next line fills in the two settings, since the button depends on them.
  expect(mount(GooglePicker).root.querySelector('button')).toBeNull()
  Object.assign(settings, { googleApiKey: 'key', googleClientId: 'client' })
  const { built, setVisible, init } = playGoogle()
  const token = 'GET modules/settings/third-party/tokens/google_oauth'

  server.replies[token] = { data: null }
  const first = mount(GooglePicker).root.querySelector('button')!
  first.click()
  // Without a token the click ends in a message, and no picker is shown.
  await vi.waitFor(() => expect(useMessageStore().items).toHaveLength(1))
  expect(setVisible).not.toHaveBeenCalled()

  server.replies[token] = { data: { token: { access_token: 'secret' } } }
  const picked = vi.fn()
  const button = mount(GooglePicker, { onPicked: picked }).root.querySelector('button')!
  button.click()
  await vi.waitFor(() => expect(setVisible).toHaveBeenCalledTimes(1))
  button.click()
  await vi.waitFor(() => expect(setVisible).toHaveBeenCalledTimes(2))
  // Three clicks on two mounted buttons have led to a single `init`.
  expect([built.key, built.token, init.mock.calls.length]).toEqual(['key', 'secret', 1])

  const pick = built.pick as (answer: object) => void
  // Cancelling must not reach the listener, so only the second call counts.
  pick({ action: 'cancel', docs: [] })
  pick({ action: 'picked', docs: [{ id: 'a' }] })
  expect(picked.mock.calls).toEqual([[[{ id: 'a' }]]])
})

test('a duration has hours and minutes, also where the end lies before the start', () => {
  const at = (hours: number, minutes = 0) => ({ hours, minutes })
  // From 16:00 to 17:45 are 105 minutes, and from 10:00 to 9:30 are -30. Missing times count as
  // midnight.
  expect([durationText(at(16), at(17, 45)), durationText(at(10), at(9, 30)), durationText(null, null)]).toEqual([
    '01:45',
    '-00:30',
    '00:00',
  ])
})

test('the sessions of a group differ at the beginning of their names, which is all that a phone shows', () => {
  const days = ['2026-03-02', '2026-03-09', '2026-03-16']
  const names = days.map(day => sessionName({ name: 'Business English, evenings', starts_at: `${day}T16:00:00Z` }))
  // With the group's name first, all three would be cut to 'Business English, ev', and the set
  // would have one entry.
  expect(new Set(names.map(name => name.slice(0, 20))).size).toBe(3)
})
