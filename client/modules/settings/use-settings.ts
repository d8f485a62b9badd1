import { computed, reactive, watch } from 'vue'
import { findSettingDefinition, type SettingGroup } from '@contract/settings'
import { copyOf } from '@/core/helpers/copy'
import { useAuthStore } from '@/core/stores/auth'
import { useSettingsStore, type SettingEntry } from '@/core/stores/settings'
import type { Settings } from './fields'

export const mayChange = ({ group, key }: SettingEntry) => {
  const { isOwner, $can, $changes } = useAuthStore()
  const write = findSettingDefinition(group, key)?.write
  if (typeof write === 'object') return $changes(write)
  return isOwner || (write !== undefined && write !== 'owner' && $can(write))
}

/**
 * An editable copy of one group of settings. It follows the store, except for values that are being typed or saved. A
 * value that could not be saved stays until the store changes.
 */
export const useSettings = (group: SettingGroup) => {
  const store = useSettingsStore()
  const settings = reactive(copyOf(store[group])) as Settings
  const typing = new Set<string>()

  watch(
    () => store[group],
    stored => {
      for (const [key, entry] of Object.entries(stored))
        if (!typing.has(key) && !settings[key]?.loading) settings[key] = copyOf(entry)
    },
  )

  const type = (key: string, value: unknown) => {
    typing.add(key)
    settings[key].value = value
  }

  const change = async (key: string, value: unknown = settings[key].value) => {
    const entry = settings[key]
    if (entry.loading) return
    typing.delete(key)
    const before = entry.value
    entry.value = value
    try {
      await store.settingUpdated(entry)
      settings[key] = copyOf(store[group][key])
    } catch {
      // An error has already been shown. What was chosen goes back, since it must show what is stored. A typed text was
      // there before, so it stays for another try.
      entry.value = before
    }
  }

  const changeFiles = async (key: string, files: SettingEntry['files']) => {
    const entry = settings[key]
    if (entry.loading) return
    entry.files = files
    await store.settingAttachmentsUpdated(entry).catch(() => {})
  }

  return { settings, type, change, changeFiles, locked: computed(() => !Object.values(settings).some(mayChange)) }
}
