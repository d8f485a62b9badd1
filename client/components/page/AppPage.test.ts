/*
 * Visits five routes one after another in a suspended router view and reads the phone header's
 * title from the store after each. Every page contains a part that loads asynchronously, so old
 * and new pages overlap, and the old one must not overwrite or clear the new title when it goes.
 */
import { expect, it } from 'vitest'
import { h, Suspense } from 'vue'
import { createMemoryHistory, createRouter, RouterView } from 'vue-router'
import { useUiOptionsStore } from '@/core/stores/ui-options'
import { mount } from '@/core/testing/mount'
import AppPage from './AppPage.vue'

it('gives the phone header the title of the page that shows, its own or that of its route', async () => {
  // The old page stays visible until all parts of the new one are loaded.
  const part = { setup: async () => (await Promise.resolve(), () => null) }
  const page = (title?: string) => ({ render: () => h(AppPage, { title }, () => h(part)) })
  const router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/areas', component: page(), meta: { title: 'shared.areas' } },
      { path: '/files', component: page('Files') },
      { path: '/home', component: page() },
      { path: '/bare', component: part },
    ],
  })
  const view = { default: ({ Component }: any) => h(Suspense, () => h(Component)) }
  await router.push('/areas')
  mount({ render: () => h(RouterView, null, view) }, {}, {}, router)
  const titles = []
  // '/home' has no title of its own or of its route and gives an empty one. '/bare' contains no
  // `AppPage`, so there the title must be gone.
  for (const path of ['/areas', '/files', '/home', '/areas', '/bare']) {
    await router.push(path)
    // Lets the pending promises settle, so that the new page has replaced the old one.
    await new Promise(resolve => setTimeout(resolve))
    titles.push(useUiOptionsStore().mobileHeaderTitle)
  }
  expect(titles).toEqual(['shared.areas', 'Files', '', 'shared.areas', undefined])
})
