/*
 * Checks how the list of files loads page by page while its end is in view. The fake server
 * answers with pages that overlap, shift or arrive late, and the tests compare the names on the
 * screen with the expected order. Timers are real here, so the tests poll or wait a moment.
 */
import { expect, test, vi } from 'vitest'
import { installMixin } from '@/core/mixin'
import { useFileManagerStore, type FileEntry } from '@/core/stores/file-manager'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import FileManagerEntryList from './FileManagerEntryList.vue'

/** The end of the list counts as always visible. */
vi.stubGlobal(
  'IntersectionObserver',
  class {
    constructor(private see: (entries: object[]) => void) {}
    private waiting?: ReturnType<typeof setTimeout>
    /**
     * Reports from a timer, as a real observer also calls back later and not within `observe`.
     * `disconnect` cancels a report that is still waiting.
     */
    observe = () => void (this.waiting = setTimeout(() => this.see([{ isIntersecting: true }])))
    disconnect = () => clearTimeout(this.waiting)
  },
)

/**
 * The id becomes the seconds of the date, so a higher id is a newer file. This works for ids up to
 * 59.
 */
const file = (id: number, more = {}) =>
  ({ id, name: `${id}.pdf`, created_at: `2026-01-01T00:00:${String(id).padStart(2, '0')}Z`, ...more }) as FileEntry
/**
 * Older than the files, so only being a folder can bring it to the top.
 */
const folder = { id: 90, name: 'Contracts', is_folder: true, slug: 'c', created_at: '2020-01-01' }
const page = (data: object[], current_page: number, last_page: number) => ({ data, current_page, last_page })
const settled = () => new Promise(resolve => setTimeout(resolve, 30))

const list = 'GET modules/common/fm/entries'
const show = () => {
  const { root } = mount(FileManagerEntryList, {}, {}, { install: installMixin })
  return () => [...root.querySelectorAll('.entry-card .name')].map(({ textContent }) => textContent)
}

test('loads page after page, folders first, and stops after the last', async () => {
  const files = Array.from({ length: 30 }, (_, index) => file(40 - index))
  const server = fakeServer({
    // The pages overlap: file 16 ends the first and begins the second, but may appear only once.
    [list]: ({ params }: any) =>
      params.page === 1 ? page(files.slice(0, 25), 1, 2) : page([...files.slice(24), folder], 2, 2),
  })
  const names = show()
  await expect.poll(names).toEqual(['Contracts', ...files.map(({ name }) => name)])
  // Leaves time for a wrong third request, since the end still counts as visible.
  await settled()
  expect(server.requests.map(request => request.match(/page=(\d)/)?.[1])).toEqual(['1', '2'])
})

test('reaches the end of a folder to which somebody else adds a file meanwhile', async () => {
  const files = Array.from({ length: 55 }, (_, index) => file(55 - index))
  fakeServer({
    [list]: ({ params }: any) => {
      // From page 2 on, file 56 stands in front and moves the others by one. Page 2 therefore
      // begins with file 31, which already ended page 1. The repeat must neither show twice nor
      // stop the loading.
      const all = params.page === 1 ? files : [file(56), ...files]
      return page(all.slice((params.page - 1) * 25, params.page * 25), params.page, 3)
    },
  })
  await expect.poll(show()).toEqual(files.map(({ name }) => name))
})

test('throws away a page that arrives after its folder was left', async () => {
  let answer = (_: object) => {}
  fakeServer({
    // The request outside the folder hangs until the test calls `answer`.
    [list]: ({ params }: any) =>
      params.folder_id ? page([file(2)], 1, 1) : new Promise(resolve => (answer = resolve)),
  })
  const names = show()
  // The first request must have started by now, or `answer` would still be the empty function.
  await settled()
  await useFileManagerStore().enterFolder(folder)
  // The late page holds `1.pdf`, which must not appear in the folder that is open now.
  answer(page([file(1)], 1, 1))
  await settled()
  expect(names()).toEqual(['..', '2.pdf'])
})
