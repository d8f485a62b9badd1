/*
 * Tests list pages against a fake server: which requests they send, and what rows, selection and
 * failure flags result, along with the pager and the menu of a row. Most tests start with
 * openList, which mounts a component around useListPage and collects the request parameters in
 * `asked`, while settled waits until loading has ended. Pages opened in one test share the store's
 * collection, so a request of one can hold up another. Where the order matters, a test holds back
 * an answer and resolves it by hand.
 */
import { expect, it, test, vi } from 'vitest'
import { defineComponent, h, nextTick, ref, watch } from 'vue'
import { appStore, collection } from '@/core/store'
import { useDialogsStore } from '@/core/stores/dialogs'
import { failure, fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import Pagination from './Pagination.vue'
import { menuOf } from './row-menu'
import { useListPage, type ListPageOptions, type ListPageState } from './use-list-page'

const useHrStore = appStore('hr', 'modules/hr', { jobs: collection() })

/**
 * The server and the history entry are prepared before mounting, because remembered filters are
 * read during setup and the first request starts on mount.
 */
const openList = async (answer: (params: any) => unknown, options?: ListPageOptions, entry: unknown = null) => {
  const asked: any[] = []
  fakeServer({
    'GET modules/hr/jobs': ({ params }: any) => {
      asked.push(params)
      return answer(params)
    },
  })
  history.replaceState(entry, '')
  dispatchEvent(new PopStateEvent('popstate'))
  let list!: ListPageState
  const Page = defineComponent(() => {
    list = useListPage(useHrStore(), 'jobs', options)
    // Held before the first load, so that request carries search 'default'. A page that returns
    // with a remembered search keeps its own.
    if (!list.payout.search) list.hold({ search: 'default' })
    return () => h('i')
  })
  mount(Page)
  await nextTick()
  return { list, asked }
}
const settled = (list: ListPageState) => vi.waitFor(() => expect(list.loading).toBe(false))

it('asks again for what changed while a request ran, also when that one fails', async () => {
  let end!: (works: boolean) => void
  // Stays open until `end` is called, so both filter calls below arrive while it runs.
  const first = new Promise(
    (resolve, reject) => (end = works => (works ? resolve({ data: [] }) : reject(failure(500)))),
  )
  const { list, asked } = await openList(({ search }) => (search === 'default' ? first : { data: [{ id: 1 }] }))
  list.filter({ search: 'a' })
  // Replaces the waiting request for 'a' before the loop in load gets to it, so just two requests
  // go out.
  list.filter({ search: 'ab' })
  end(false)
  await settled(list)
  expect(asked).toEqual([
    { page: 1, search: 'default' },
    { page: 1, search: 'ab' },
  ])
  expect(list).toMatchObject({ rows: [{ id: 1 }], failed: false })
})

it('shows nothing that somebody else has asked for of the same collection', async () => {
  const { list } = await openList(({ search }) =>
    search === 'picked' ? { data: [{ id: 9 }] } : Promise.reject(failure(500)),
  )
  await settled(list)
  // The shared collection is now loading for somebody else. The list waits for that, resets the
  // collection and sends its own request, which fails. Without the reset, row 9 could stay
  // visible.
  useHrStore().fetchJobs({ search: 'picked' })
  list.load()
  await settled(list)
  expect(list).toMatchObject({ rows: [], failed: true })
})

it('filters a list that is in memory as a whole without the server', async () => {
  const isWanted = ({ name }: { name: string }, { search }: { search?: string }) => name === search
  const { list, asked } = await openList(() => ({ data: [{ name: 'default' }, { name: 'a' }] }), { isWanted })
  await settled(list)
  expect(list.rows).toEqual([{ name: 'default' }])
  list.filter({ search: 'a' })
  await settled(list)
  expect(list.rows).toEqual([{ name: 'a' }])
  // With isWanted, the collection is fetched without page or filters, and `payout` decides in the
  // browser which rows are shown.
  expect(asked.flatMap(params => Object.keys(params ?? {}))).toEqual([])
})

it('tells what failed from what somebody may not read', async () => {
  for (const [status, refused] of [
    [500, false],
    [403, true],
  ] as const) {
    const { list } = await openList(() => Promise.reject(failure(status)))
    await settled(list)
    expect(list).toMatchObject({ failed: true, refused })
  }
})

it('pages with the applied filters, and offers what did not come once more', async () => {
  let works = false
  const { list, asked } = await openList(() => (works ? { data: [{ id: 1 }] } : Promise.reject(failure(500))))
  await settled(list)
  expect(list.failed).toBe(true)
  works = true
  // Taken before hold, which must change this same object instead of replacing it.
  const { payout } = list
  list.hold({ search: 'not applied yet' })
  expect(payout).toEqual({ search: 'not applied yet' })
  await list.load(3)
  // Held values are not applied yet, so the request still has the old search.
  expect(asked.at(-1)).toEqual({ page: 3, search: 'default' })
  expect(list.failed).toBe(false)
})

/** Five jobs, with two on each page. */
const openJobs = async () => {
  let jobs = [1, 2, 3, 4, 5].map(id => ({ id, name: `Job ${id}` }))
  // Page 3 takes slice(4, 6), which is Job 5 alone. The answer is cloned, so a change to `jobs`
  // reaches the list through a new request and not through shared objects.
  const opened = await openList(({ page }) => ({
    data: structuredClone(jobs.slice(page * 2 - 2, page * 2)),
    current_page: page,
    last_page: Math.ceil(jobs.length / 2),
    total: jobs.length,
  }))
  await settled(opened.list)
  const shown = () => opened.list.rows.map(({ name }) => name)
  return { ...opened, shown, change: (next: (now: typeof jobs) => typeof jobs) => void (jobs = next(jobs)) }
}

it('after any change shows what the server has, in the rows that are there and may be ticked', async () => {
  const { list, shown, change } = await openJobs()
  list.select(list.rows.slice(1))
  change(([, second, third]) => [{ ...second, name: 'Renamed' }, third])
  // No job has the id 9. The call matters because any change starts the background update.
  await useHrStore().updateJob({ id: 9 })
  const states: boolean[] = []
  // A sync watcher also records a switch to true and straight back, which a batched one would
  // miss.
  watch(
    () => list.loading,
    state => states.push(state),
    { flush: 'sync' },
  )
  await vi.waitFor(() => expect(shown()).toEqual(['Renamed', 'Job 3']))
  // Without keepsChosen, a selected row must be the very object in the list. It is still selected
  // under its new name, so the update wrote into the existing row.
  expect(list.selected).toEqual([{ id: 2, name: 'Renamed' }])
  expect(list.pagination.total).toBe(2)
  expect(states).toEqual([])
})

it('leaves a page whose last row was deleted', async () => {
  const { list, shown, change } = await openJobs()
  await list.load(3)
  change(jobs => jobs.slice(0, 4))
  const removed = list.remove(5)
  // The deletion waits for this dialog, so `removed` can be awaited only after accepting. waitFor
  // tries again until the dialog exists.
  await vi.waitFor(() => useDialogsStore().items[0].accept!())
  await removed
  expect(shown()).toEqual(['Job 3', 'Job 4'])
})

it('whoever comes back finds the page and the filters that he has left', async () => {
  const { list } = await openJobs()
  await list.filter({ search: 'Job' })
  await list.load(2)
  await nextTick()
  // The second page gets the history entry of the first and asks for page 2 at once, without
  // requesting page 1 before.
  const { asked } = await openList(() => ({ data: [] }), {}, history.state)
  expect(asked).toEqual([{ page: 2, search: 'Job' }])
})

it('keeps the rows that were ticked on other pages where they are worked on together', async () => {
  const { list } = await openList(({ page }) => ({ data: [{ id: page }], last_page: 2 }), { keepsChosen: true })
  await settled(list)
  list.select(list.rows)
  await list.load(2)
  // Row 1 is not on page 2, but `selected` still contains it because of keepsChosen, so it can be
  // passed on with the new row.
  list.select([...list.selected, ...list.rows])
  expect(list.selected).toEqual([{ id: 1 }, { id: 2 }])
})

it('begins again at another tab, where what was chosen before is no longer chosen', async () => {
  const tab = ref('open')
  const rowsOf = ({ status }: any) => ({ data: status === 'open' ? [{ id: 1 }, { id: 2 }] : [{ id: 2 }], last_page: 2 })
  const { list, asked } = await openList(rowsOf, { params: () => ({ status: tab.value }) })
  await settled(list)
  list.select(list.rows.slice(0, 1))
  expect(list.selected).toEqual([{ id: 1 }])
  // Leaves page 1 first, so that the request for page 1 below can only come from the new tab.
  await list.load(2)
  tab.value = 'done'
  await vi.waitFor(() => expect(asked.at(-1)).toMatchObject({ page: 1, status: 'done' }))
  await settled(list)
  expect(list.selected).toEqual([])
})

// Up to two numbers are shown on either side of the present page. Page 5 begins at 4 * 20 + 1 =
// 81, and page 10 ends at the total of 195, not at 200. A single page shows nothing.
test.each([
  [{ current_page: 1, last_page: 1, per_page: 20, total: 3 }, '', ''],
  [{ current_page: 1, last_page: 10, per_page: 20, total: 195 }, '1 2 3', '1-20'],
  [{ current_page: 5, last_page: 10, per_page: 20, total: 195 }, '3 4 5 6 7', '81-100'],
  [{ current_page: 10, last_page: 10, per_page: 20, total: 195 }, '8 9 10', '181-195'],
])('the pager of %o', async (pagination, numbers, range) => {
  const asked = vi.fn()
  const { root, props } = mount(Pagination, { pagination, noArrows: true, onPageChanged: asked })
  const links = [...root.querySelectorAll('button')]
  expect(links.map(link => link.textContent!.trim()).join(' ')).toBe(numbers)
  expect(root.querySelector('bdi')?.textContent ?? '').toBe(range)

  links.forEach(link => link.click())
  // The present page does not react: five buttons give four calls. Math.max covers the pager
  // without buttons.
  expect(asked).toHaveBeenCalledTimes(Math.max(links.length - 1, 0))
  props.loading = true
  await nextTick()
  links.forEach(link => link.click())
  expect(asked).toHaveBeenCalledTimes(Math.max(links.length - 1, 0))
})

it('leaves the list to the page that is open, whatever those before it still waited for', async () => {
  const ends: (() => void)[] = []
  const { requests } = fakeServer({
    'GET modules/hr/jobs': ({ params: { of } }: any) =>
      new Promise(resolve => ends.push(() => resolve({ data: [{ id: of }] }))),
  })
  let list!: ListPageState
  const Page = defineComponent({
    props: { of: { type: String, required: true } },
    setup({ of }) {
      list = useListPage(useHrStore(), 'jobs', { params: { of } })
      return () => h('i')
    },
  })
  const { props } = mount(Page, { key: 'first', of: 'first' })
  // Queued behind the open request, and dropped once this page is left.
  list.load(2)
  for (const name of ['second', 'third']) {
    // A new key makes Vue replace the component, so setup runs again with the new `of`.
    Object.assign(props, { key: name, of: name })
    await nextTick()
  }
  // The second page was left while it waited, so it sends nothing, and the next request is the
  // third page's.
  ends[0]()
  await vi.waitFor(() => expect(ends).toHaveLength(2))
  ends[1]()
  await settled(list)
  expect(requests).toEqual(['first', 'third'].map(name => `GET modules/hr/jobs?page=1&of=${name}`))
  expect(list.rows).toEqual([{ id: 'third' }])
})

it('what has been chosen for a row cannot be chosen again before it is done', async () => {
  let end!: () => void
  const run = vi.fn(() => new Promise<void>(resolve => (end = resolve)))
  const cell = { item: { id: 1 }, value: undefined, index: 0 }
  // Builds the menu anew for each call, so the lock must be kept with the row and label, not in
  // the entry.
  const entry = () => menuOf([{ label: 'shared.approve', run }], cell)[0] as any
  entry().run()
  entry().run()
  expect(run).toHaveBeenCalledTimes(1)
  expect(entry().disabled).toBe(true)
  end()
  await vi.waitFor(() => expect(entry().disabled).toBe(false))
})
