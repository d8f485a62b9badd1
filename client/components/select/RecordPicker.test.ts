import { beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import { t } from '@/core/i18n'
import { router } from '@/core/router'
import { useCacheStore } from '@/core/stores/cache'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import RecordPicker from './RecordPicker.vue'
import { useTypedSearch } from './typed-search'

vi.mock('@/core/menus', () => ({
  menuPages: () => [{ entry: { key: 'hr_shifts', label: 'hr.shifts' } }],
  linkTo: ({ key }: { key: string }) => ({ name: key }),
}))

beforeEach(() => void fakeServer())

it('asks again when its list was just being loaded, and keeps no answer that it did not get', async () => {
  vi.useFakeTimers()
  const fetch = vi
    .fn()
    .mockResolvedValueOnce(undefined)
    .mockResolvedValue({ data: [{ id: 1, name: 'Cairo' }] })
  mount(RecordPicker, { fetch, cache: 'selectable.cities' })
  await vi.advanceTimersByTimeAsync(100)
  expect(useCacheStore().$state.selectable.cities).toBeUndefined()
  await vi.advanceTimersByTimeAsync(200)
  expect(useCacheStore().$state.selectable.cities).toEqual([{ id: 1, name: 'Cairo' }])
  vi.useRealTimers()
})

it('says that there is nothing once its list has come empty, instead of asking for a text', async () => {
  const { root } = mount(RecordPicker, { fetch: async () => ({ data: [] }), preload: true })
  root.querySelector<HTMLElement>('.n-base-selection')!.click()
  await vi.waitFor(() => expect(document.body.textContent).toContain(t('shared.no_data_found')))
})

it('leads from an empty list to the page of such records, and finds what was added there', async () => {
  router.addRoute({ path: '/shifts', name: 'hr_shifts', component: {} })
  const opened = vi.spyOn(window, 'open').mockReturnValue(null)
  const data: unknown[] = []
  const fetch = async () => ({ data: [...data] })
  const { root } = mount(RecordPicker, { fetch, page: 'hr_shifts', preload: true, virtualScroll: false })
  const open = () => root.querySelector<HTMLElement>('.n-base-selection')!.click()
  open()
  const entry = await vi.waitUntil(() => document.querySelector<HTMLElement>('.smart-select-add'))
  entry.click()
  expect(opened).toHaveBeenCalledWith('/shifts', '_blank')

  data.push({ id: 1, name: 'Night' })
  await nextTick()
  open()
  await vi.waitFor(() => expect(document.body.textContent).toContain('Night'))
  expect(document.querySelector('.smart-select-add')).toBeNull()
})

it('Enter takes the first match of what was typed, also before it has come and beside another choice', async () => {
  const records = ['Toner', 'Monitor', 'Monitor Arm'].map((name, id) => ({ id: id + 1, name }))
  const fetch = async ({ search = '' }) => ({ data: records.filter(({ name }) => name.includes(search)) })
  const chosen: unknown[] = []
  const given = { fetch, preload: true, listChosen: true, virtualScroll: false, modelValue: records[2] }
  const { root } = mount(RecordPicker, { ...given, 'onUpdate:modelValue': (record: any) => chosen.push(record.name) })
  root.querySelector<HTMLElement>('.n-base-selection')!.click()
  await vi.waitFor(() => expect(document.body.textContent).toContain('Toner'))
  const input = root.querySelector('input')!
  input.value = 'Monitor'
  input.dispatchEvent(new InputEvent('input', { bubbles: true }))
  input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
  await vi.waitFor(() => expect(chosen).toEqual(['Monitor']))
})

it('shows what was found for the last typed text, whichever answer comes last', async () => {
  vi.useFakeTimers()
  const answers: Record<string, (records: { name: string }[]) => void> = {}
  const found: string[][] = []
  const find = (text: string) => new Promise<{ name: string }[]>(answer => (answers[text] = answer))
  const { type } = effectScope().run(() => useTypedSearch(find, all => found.push(all.map(({ name }) => name))))!
  for (const text of ['n', 'nile']) {
    type(text)
    await vi.advanceTimersByTimeAsync(600)
  }
  expect(Object.keys(answers)).toEqual(['n'])
  answers.n([{ name: 'North' }])
  await vi.advanceTimersByTimeAsync(0)
  answers.nile([{ name: 'Nile' }])
  await vi.advanceTimersByTimeAsync(0)
  expect(found.at(-1)).toEqual(['Nile'])
  vi.useRealTimers()
})
