/*
 * Tests the filter panel and the helpers around it: record searches, the option cache, written
 * dates and the report of unread filters. Most panel tests mount it through one helper that
 * records its two events: "payout" for changed values, and "updated" once the values may be used
 * for loading. Time is faked, so a test must advance it past the typing pause before it looks at
 * what was emitted.
 */
import { afterEach, beforeEach, expect, it, test, vi } from 'vitest'
import { h, nextTick, reactive, ref } from 'vue'
import { pickedDate, shownDate } from '@/components/date/values'
import { apiClient, transport } from '@/core/http'
import { tellChange } from '@/core/renewal'
import { useCacheStore } from '@/core/stores/cache'
import { useMessageStore } from '@/core/stores/message'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import { beginningWith, recordFilter } from './catalogue'
import { writtenDates } from './dates'
import type { SmartFilterDefinition } from './definition'
import SmartFilter from './SmartFilter.vue'
import { useTeamMemberFilter } from './team-member-filter'

const setViewport = (size: { width: number }) => (window as any).happyDOM.setViewport(size)

beforeEach(() => void vi.useFakeTimers())
// The time zone and the window width would otherwise carry over into the next test.
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  setViewport({ width: 1024 })
})

const search: SmartFilterDefinition = { name: 'search', type: 'input' }

/**
 * Mounts the panel and collects its events in order. The given props come last, so they can
 * replace the ones set here.
 */
const panel = (filters: unknown, props = {}, slots = {}) => {
  const emitted: [event: string, payout: any][] = []
  const hear = (event: string) => (payout: any) => emitted.push([event, payout])
  const exposed = ref<any>()
  const mounted = mount(
    SmartFilter,
    {
      filters,
      collapsable: false,
      ref: exposed,
      'onUpdate:payout': hear('payout'),
      onUpdated: hear('updated'),
      ...props,
    },
    slots,
  )
  // Setting the value alone tells the control nothing; the input event does. `place` counts the
  // text inputs in document order.
  const type = (text: string, place = 0) => {
    const input = document.querySelectorAll<HTMLInputElement>('[id^=sf-input]')[place]
    input.value = text
    input.dispatchEvent(new Event('input', { bubbles: true }))
  }
  // Buttons are found by their message keys, such as "shared.filter". If there is none, the click
  // throws and the test fails.
  const press = async (text: string) => {
    const buttons = [...document.querySelectorAll('button')]
    buttons.find(button => button.textContent?.trim() === text)!.click()
    await nextTick()
  }
  // Empties the list, so the next call returns just what was emitted since this one.
  const take = () => emitted.splice(0)
  return { ...mounted, exposed, take, type, press }
}

it('applies a typed text after a pause, once the required filters have a value, and without hidden ones', async () => {
  const day = { name: 'day', type: 'input', required: true } as const
  const secret = { name: 'secret', type: 'input', default: 1, options: { hidden: true } } as const
  const { take, type, unmount } = panel([search, day, secret])
  // The hidden filter is missing although it has a default. There is no "updated" yet, because the
  // required day is null.
  expect(take()).toEqual([['payout', { search: null, day: null }]])

  type('ca')
  await vi.advanceTimersByTimeAsync(400)
  // Typing again after 400 ms starts the pause anew, so "ca" is not reported, and "cairo" arrives
  // within the next 600 ms.
  type('cairo')
  await vi.advanceTimersByTimeAsync(600)
  expect(take()).toEqual([['payout', { search: 'cairo', day: null }]])
  type('monday', 1)
  await vi.advanceTimersByTimeAsync(600)
  const payout = { search: 'cairo', day: 'monday' }
  expect(take()).toEqual([
    ['payout', payout],
    ['updated', payout],
  ])
  unmount()
})

it('is a drawer on narrow windows, where a text counts that was typed just before the button', async () => {
  setViewport({ width: 994 })
  const { take, type, press, unmount } = panel([search, { ...search, name: 'day', required: true, default: 'today' }])
  await vi.advanceTimersByTimeAsync(500)
  expect(document.querySelector('.filter-drawer')).toBeNull()
  await press('shared.adv_search...')
  await vi.advanceTimersByTimeAsync(500)
  type('first')
  await vi.advanceTimersByTimeAsync(600)
  // The first payout comes from mounting and the second from the typed text. Even with the
  // required day filled by its default, "updated" waits for the button.
  expect(take().map(([event]) => event)).toEqual(['payout', 'payout'])
  type('second')
  // No time passes after typing, so the text is still held back by its pause. It counts because
  // the button releases held changes first.
  await press('shared.filter')
  expect(take().find(([event]) => event === 'updated')).toEqual(['updated', { search: 'second', day: 'today' }])
  unmount()
})

it('says so when a required filter is empty', async () => {
  const { take, press, unmount } = panel([{ ...search, required: true }], { mode: 'manual' })
  // Discards the payout from mounting, so the next check sees what the button alone has caused.
  take()
  await press('shared.filter')
  expect(take()).toEqual([])
  expect(useMessageStore().items[0].message).toBe('shared.please_fill_required_filters')
  unmount()
})

it("counts each of the page's own filters, however quickly they change, but none after a reset", async () => {
  let update!: (name: string, value: unknown) => void
  const extra = (given: any) => {
    update = given.update
    return h('i')
  }
  const { take, exposed, type, unmount } = panel([search], {}, { extra })
  // Both updates happen before anything renders again. If the second started from an outdated
  // payout, "from" would be lost.
  update('from', 1)
  update('to', 2)
  await vi.advanceTimersByTimeAsync(600)
  expect(take().at(-1)).toEqual(['updated', { search: null, from: 1, to: 2 }])

  // The typed text and the update are both still waiting when the reset comes. Neither may appear
  // after the pause has passed.
  type('late')
  update('from', 3)
  exposed.value.reset()
  await vi.advanceTimersByTimeAsync(600)
  expect(take().at(-1)).toEqual(['updated', { search: null }])
  unmount()
})

it('keeps defaults over set values, and follows a value that the page has cleared', async () => {
  const { take, exposed, props, unmount } = panel([search, { ...search, name: 'branch', default: [1] }])
  // The default [1] wins over the given [2], and a name without a filter is dropped.
  exposed.value.setPayout({ search: 'x', branch: [2], unknown: 3 })
  await nextTick()
  expect(take().at(-1)).toEqual(['updated', { search: 'x', branch: [1] }])
  const payout: Record<string, unknown> = reactive({ search: 'x', branch: [1] })
  props.payout = payout
  await nextTick()
  // The payout is reactive, so the panel notices the missing key. It reports null for it and
  // leaves the branch as it was.
  delete payout.search
  await nextTick()
  await nextTick()
  expect(take().at(-1)).toEqual(['updated', { search: null, branch: [1] }])
  unmount()
})

it('shows and sends only what belongs to the chosen access, also after a reset', async () => {
  const { teamFilters } = useTeamMemberFilter()
  const visible = () => teamFilters.value.filter(({ options }) => !options?.hidden).map(({ name }) => name)
  let payout!: Record<string, unknown>
  // The slot hands out the panel's own payout, which the test then changes directly.
  const before = (given: any) => ((payout = given.payout), h('i'))
  const { exposed, unmount } = panel(teamFilters.value, {}, { before })
  expect(visible()).toEqual(['records_access_type', 'team_id'])
  Object.assign(payout, { records_access_type: 'specific_member', member_ids: [4], team_id: [1, 2] })
  // Calls the handler as the panel would after a change. It clears both lists, so neither the
  // member nor the teams chosen before are sent with the new access.
  teamFilters.value[0].onUpdate!(payout)
  expect(payout).toEqual({ records_access_type: 'specific_member', member_ids: null, team_id: null })
  expect(visible()).toEqual(['records_access_type', 'member_ids'])
  // The visible filters depend on the access kept in the composable, not on the payout. They
  // change back only if the reset also runs the handler of the first filter.
  exposed.value.reset()
  expect(visible()).toEqual(['records_access_type', 'team_id'])
  unmount()
})

test('a fixed option of a filter leaves the first place to what was typed', async () => {
  const branches = [{ name: 'Alexandria' }, { name: 'Cairo' }]
  const fetch = beginningWith({ name: 'All Branches' }, async ({ search }) => ({
    data: branches.filter(({ name }) => name.includes(search)),
  }))
  const offered = async (search: string) => (await fetch({ search }))?.data.map(({ name }: { name: string }) => name)
  // With nothing typed, the fixed option leads. With "Alex" it follows the match, with "all" it
  // stands alone because no branch matches, and with "Alxe" not even its own name fits.
  expect(await offered('')).toEqual(['All Branches', 'Alexandria', 'Cairo'])
  expect(await offered('Alex')).toEqual(['Alexandria', 'All Branches'])
  expect(await offered('all')).toEqual(['All Branches'])
  expect(await offered('Alxe')).toEqual([])
})

test('the option cache keeps what was loaded, even an empty list, but no missing answer, until something changes', async () => {
  fakeServer()
  const cache = useCacheStore()
  const take = vi.fn()
  await cache.handelAutoCache('hr.jobs', take, async () => undefined)
  await cache.handelAutoCache('hr.jobs', take, () => Promise.reject(new Error())).catch(() => {})
  await cache.handelAutoCache('hr.jobs', take, async () => [])
  // The first two loads leave nothing in the cache, and the third stores its empty list without
  // calling `take`. The next call finds that list and must not load.
  expect(take).not.toHaveBeenCalled()
  await cache.handelAutoCache('hr.jobs', take, () => expect.fail('loads again'))
  expect(take).toHaveBeenCalledWith([])

  tellChange()
  // The change is told while the list is loading, so the result may already be outdated and is not
  // kept. The following call has to load anew.
  await cache.handelAutoCache('hr.jobs', take, async () => (tellChange(), ['too late']))
  const anew = vi.fn()
  await cache.handelAutoCache('hr.jobs', take, anew)
  expect(anew).toHaveBeenCalled()
  cache.$reset()
  expect(cache.$state).toEqual({ selectable: {} })
})

it('shows and hands on the day that was picked, east and west of Greenwich', () => {
  for (const zone of ['Africa/Cairo', 'America/New_York']) {
    vi.stubEnv('TZ', zone)
    // These hours are where a conversion to UTC would move the day: midnight in Cairo is still 4
    // March there, and 23:00 in New York is already 6 March.
    for (const hour of [0, 23]) expect(pickedDate(new Date(2026, 2, 5, hour))).toMatch(/^2026-03-05T/)
    // Read as an instant, this text is midnight UTC, which is still 4 March in New York.
    expect((shownDate('2026-03-05') as Date).getDate()).toBe(5)
  }
})

/**
 * Texts without a zone are read as local time, here and in `iso`, so the expected values hold in
 * whatever zone the tests run.
 */
const day = (text: string) => new Date(`${text}T10:30:00`)
const iso = (text: string) => new Date(text).toISOString()
test.each([
  ['a cleared value', null, {}, null],
  ['an instant', day('2026-03-01'), {}, iso('2026-03-01T10:30:00')],
  ['the wall clock', day('2026-03-01'), { utc: false }, '2026-03-01T10:30:00.000Z'],
  [
    'whole days',
    [day('2026-03-01'), day('2026-03-02')],
    { range: true },
    [iso('2026-03-01T00:00:00'), iso('2026-03-02T23:59:59.999')],
  ],
  [
    'times as they are',
    [day('2026-03-01'), 'null', null],
    { range: true, enableTimePicker: true },
    [iso('2026-03-01T10:30:00')],
  ],
  ['half a range of months', [{ month: 0, year: 2026 }, null], { range: true, monthPicker: true }, undefined],
  ['a month', day('2026-03-01'), { picker: 'month' }, { month: 2, year: 2026 }],
  ['a year', 2026, { picker: 'year' }, 2026],
] as const)('writes %s', (_, reported, options, written) => expect(writtenDates(reported, options)).toEqual(written))

it('reports a filter that the endpoint does not read', async () => {
  panel([search])
  const reported = vi.spyOn(console, 'error').mockImplementation(() => {})
  // Sends the offered names back as unread, as if the endpoint had read none of them. `page` is a
  // parameter too, but is not reported.
  transport.send = async ({ headers }) => ({ data: {}, headers: { unread: headers.offered } })
  await apiClient.get('modules/hr/jobs', { params: { search: null, page: 1 } })
  expect(reported).toHaveBeenCalledWith('The endpoint modules/hr/jobs does not read the filters: search')
  reported.mockRestore()
})

it('names the record of a value that the page has kept', async () => {
  // Answers with the record only when asked by ids, so the name cannot come from an ordinary
  // search.
  const { options, ...customer } = recordFilter('customer_id', 'shared.customer', async ({ record_ids }) => ({
    data: record_ids ? [{ id: 13, name: 'Nile Trading' }] : [],
  }))
  panel([{ ...customer, options }], { payout: { customer_id: 13 } })
  await vi.waitFor(() => expect(document.body.textContent).toContain('Nile Trading'), 500)
})
