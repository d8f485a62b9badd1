import { beforeEach, expect, it, vi } from 'vitest'
import { t } from '@/core/i18n'
import { useCacheStore } from '@/core/stores/cache'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import RecordPicker from './RecordPicker.vue'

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
