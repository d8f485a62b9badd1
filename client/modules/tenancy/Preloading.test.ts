/*
 * Checks how long the splash screen stays, on a fake clock. The component tells its end by a class
 * on the body, which `finished` reads, while the `loading` prop stands for the tenant lookup.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { mount } from '@/core/testing/mount'
import Preloading from './Preloading.vue'

beforeEach(() => {
  vi.useFakeTimers()
  // The body and both storages outlive a mounted component, so traces of one run would change the
  // next.
  document.body.className = ''
  localStorage.clear()
  sessionStorage.clear()
})
afterEach(() => vi.useRealTimers())

const finished = () => document.body.classList.contains('preloaded')

// A lookup of one second still leaves the splash up until 7000 ms, whereas one of ten seconds ends
// it at once.
it.each([
  ['a quick lookup', 1000, 7000],
  ['a slow lookup', 10_000, 10_000],
])('after %s', async (_, lookup, end) => {
  const { props } = mount(Preloading, { loading: true })
  setTimeout(() => (props.loading = false), lookup)
  await vi.advanceTimersByTimeAsync(end - 1)
  expect(finished()).toBe(false)
  await vi.advanceTimersByTimeAsync(1)
  expect(finished()).toBe(true)
})

it('shows the logo, then the words, then the logo again', async () => {
  const { root } = mount(Preloading, { loading: true })
  // The times add up: the words come at 4000 ms and the logo returns at 10,000.
  const shows = async (time: number) => {
    await vi.advanceTimersByTimeAsync(time)
    await nextTick()
    return root.querySelector('img') ? 'logo' : root.querySelector('.text')!.textContent
  }
  expect(await shows(3999)).toBe('logo')
  expect(await shows(1)).toBe('appPoweredByQuorvantis-CRM&ERP')
  expect(await shows(6000)).toBe('logo')
})

it.each([
  ['a click', (root: HTMLElement) => root.querySelector<HTMLElement>('.splash')!.click()],
  ['a key', () => dispatchEvent(new KeyboardEvent('keydown', { key: ' ' }))],
])('ends after %s as soon as the page is ready, and after a reload too', async (_, act) => {
  const { props, root } = mount(Preloading, { loading: true })
  // Acting early does not end the splash while the page is loading; it only drops the remaining
  // wait.
  act(root)
  await vi.advanceTimersByTimeAsync(2000)
  expect(finished()).toBe(false)
  props.loading = false
  await nextTick()
  expect(finished()).toBe(true)

  // Plays a reload: the class goes, but the storages stay as the first run left them. One
  // millisecond is then enough.
  document.body.className = ''
  mount(Preloading, { loading: true }).props.loading = false
  await vi.advanceTimersByTimeAsync(1)
  expect(finished()).toBe(true)
})
