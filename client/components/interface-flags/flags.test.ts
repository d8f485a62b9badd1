import { expect, it } from 'vitest'
import { clearStores } from '@/core/store'
import { useSettingsStore } from '@/core/stores/settings'
import { fakeServer } from '@/core/testing/fake-server'
import { uieFilterOptions } from './options'
import { useUieFlags } from './use-uie-flags'

it('hides what the setting lists, and leaves neither the editor nor unsaved marks to the next user', async () => {
  fakeServer({ 'POST modules/settings': ({ data }: any) => ({ data: { id: 1, ...data } }) })
  await useSettingsStore().storeOrUpdateSetting({ group: 'shared', key: 'interface_flags', value: ['size-s'] })
  const offered = () => uieFilterOptions([{ value: 's' }, { value: 'l' }], 'size-').map(({ value }) => value)
  expect(offered()).toEqual(['l'])

  const { uieMode, uieFlags, uieFlagsChanged, uieToggleMode } = useUieFlags()
  await uieToggleMode()
  uieFlagsChanged('size-s', 'required')
  uieFlagsChanged('size-s')
  expect([offered(), uieFlags.value]).toEqual([['s', 'l'], { 'size-s': { required: true } }])
  clearStores()
  expect([uieMode.value, uieFlags.value]).toEqual([false, {}])
})
