import { expect, test } from 'vitest'
import { fakeServer } from '@/core/testing/fake-server'
import { useWebsiteStore } from './store'

test('the loaded list follows a new main page, and knows nothing of what is published', async () => {
  const pages = [
    { id: 1, is_main: true },
    { id: 2, is_main: false },
  ]
  const server = fakeServer({
    'GET modules/web/pages': { data: pages },
    'PUT modules/web/pages/2': { data: { id: 2, is_main: true } },
    'PUT modules/web/pages/2/content': { data: { id: 2, content_version: 4 } },
  })
  const store = useWebsiteStore()
  await store.fetchWebPages()
  await store.updateWebPage({ id: 2, is_main: true })
  expect(store.web_pages.data.map(({ is_main }) => is_main)).toEqual([false, true])

  const content = { id: 2, view: '<p>New</p>', style: '', translations: '{}' }
  expect(await store.updateWebPageContent(content)).toMatchObject({ content_version: 4 })
  expect([content.id, server.sent.at(-1)?.data]).toEqual(['2/content', content])
  expect(store.web_pages.data[1]).toEqual({ id: 2, is_main: true })
})
