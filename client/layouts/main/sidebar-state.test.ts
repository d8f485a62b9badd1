import { beforeEach, expect, it, vi } from 'vitest'
import { nextTick, type Ref } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { mount } from '@/core/testing/mount'
import { useSidebarState } from './sidebar-state'

const stored = () => localStorage.getItem('tlrx_sidebar_mini')
const resize = (width: number) => {
  vi.stubGlobal('innerWidth', width)
  window.dispatchEvent(new Event('resize'))
  return nextTick()
}

const open = async (width: number, kept?: string) => {
  vi.stubGlobal('innerWidth', width)
  if (kept) localStorage.setItem('tlrx_sidebar_mini', kept)
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:page*', component: { render: () => null } }],
  })
  await router.push('/home')
  let collapsed!: Ref<boolean>
  mount({ setup: () => void ({ collapsed } = useSidebarState()), render: () => null }, {}, {}, router)
  return { collapsed, router }
}

beforeEach(() => localStorage.clear())

it.each([
  [1280, undefined, true],
  [1280, 'false', false],
  [992, 'false', false],
  [800, 'false', true],
])('at %i px with %s stored begins collapsed: %s', async (width, kept, expected) => {
  expect((await open(width, kept)).collapsed.value).toBe(expected)
})

it('stays as it was left on a large screen, and gives way to the page on a small one', async () => {
  const { collapsed, router } = await open(1280)
  collapsed.value = false
  expect(stored()).toBe('false')
  await router.push('/next')
  await resize(1000)
  expect(collapsed.value).toBe(false)

  await resize(992)
  expect([collapsed.value, stored()]).toEqual([true, 'true'])
  collapsed.value = false
  await router.push('/home?page=2')
  await nextTick()
  expect(collapsed.value).toBe(true)
})
