/*
 * Combines the setting definitions with the rows that the tenant has saved and offers the result
 * by group, by address and as plain values. The rows live in the `settings` collection, and a
 * computed view of each group is built anew when they change. Screens write into the entries of
 * these views, but such an edit is lost at the next rebuild unless it was saved. Two saves of the
 * same address through the entry functions cannot overlap.
 */
import { computed, reactive, type ComputedRef } from 'vue'
import {
  findSettingDefinition,
  settingDefinitions,
  settingGroups,
  type SettingDefinition,
  type SettingGroup,
} from '@contract/settings'
import type { AnyRecord } from '../crud'
import { appStore, collection } from '../store'
import type { FileEntry } from './file-manager'

/** A setting that the tenant has saved. */
export interface SettingRow {
  id?: number
  group: string
  key: string
  value: any
  files?: FileEntry[]
  private?: boolean
  attachable?: boolean
}

/** A setting for screens: its definition together with the saved values. */
export interface SettingEntry extends SettingRow, Partial<Pick<SettingDefinition, 'cast'>> {
  loading?: boolean
}

type GroupView = Record<string, SettingEntry>

/**
 * A deep copy by way of JSON, so that edits to an entry reach neither the definition nor the saved
 * row. Undefined is passed through, because JSON.parse would throw on it.
 */
const copy = <T>(value: T): T => (value === undefined ? value : JSON.parse(JSON.stringify(value)))

const entryOf = (definition: SettingDefinition | undefined, row: SettingRow | undefined): SettingEntry => {
  // `cast` is taken out because it is a function, which the JSON copy would lose. Without a
  // definition all of these are undefined.
  const { read: _read, write: _write, cast, ...given } = definition ?? ({} as SettingDefinition)
  // The row is spread after the definition, so a saved value replaces the default. The cast then
  // converts it, for example the text 'false' to the boolean false.
  const entry = { ...copy(given), ...copy(row), ...(cast && { cast }) } as SettingEntry
  return cast ? { ...entry, value: cast(entry.value) } : entry
}

const groupView = (group: string, rows: SettingRow[]): GroupView => {
  // If a key occurs twice among the rows of the group, the last row counts.
  const saved = new Map(rows.filter(row => row.group === group).map(row => [row.key, row]))
  const defined = settingDefinitions.filter(definition => definition.group === group).map(({ key }) => key)
  // The defined keys come first, then the saved ones that have no definition, so that these are
  // shown too. The set keeps a key that is in both from appearing twice.
  const keys = new Set([...defined, ...saved.keys()])
  return Object.fromEntries([...keys].map(key => [key, entryOf(findSettingDefinition(group, key), saved.get(key))]))
}

const groupNames = Object.keys(settingGroups) as SettingGroup[]

/**
 * A row without a definition does not count as public.
 */
const isPublic = ({ group, key }: SettingRow) => findSettingDefinition(group, key)?.read === 'public'

export const useSettingsStore = appStore(
  'settings',
  'modules/settings',
  {
    settings: collection<SettingRow>({ path: '' }),
    third_party_tokens: collection({ path: '/third-party/tokens' }),
    secure_access_whitelists: collection({ refetch: true }).named(
      'SecureAccessWhitelistItem',
      'SecureAccessWhitelistItems',
    ),
  },
  ({ settings }, store) => {
    const groups = Object.fromEntries(
      // Reactive, because settings pages write into the entries.
      groupNames.map(name => [name, computed(() => reactive(groupView(settingGroups[name], settings.list.data)))]),
    ) as Record<SettingGroup, ComputedRef<GroupView>>

    /** Finds a setting by an address such as `shared.interface_flags`: the group's name, a dot, and the key. */
    const find = (address: string): SettingEntry | undefined => {
      // Only the first dot separates, so 'shared.a.b' means the key 'a.b' in `shared`. An unknown
      // group gives undefined.
      const [group, ...key] = address.split('.')
      return groups[group as SettingGroup]?.value[key.join('.')]
    }

    // The fallback also applies to a saved value that is empty or null, not just to a missing
    // entry.
    const currency = computed<string>(() => find('general.app_currency')?.value || 'EGP')
    const settingValues = computed(() => {
      const valuesOf = (view: GroupView) =>
        Object.fromEntries(Object.entries(view).map(([key, { value }]) => [key, value]))
      return Object.fromEntries(groupNames.map(name => [name, valuesOf(groups[name].value)]))
    })

    // `anew` is the opposite of the collection's second argument. By default, rows that are
    // already there are enough.
    const fetchSettings = (params: AnyRecord = {}, anew = false) => settings.refetch(params, !anew)

    const reloadSetting = async (address: string) => {
      const row = await settings.get(address, {}, { forceFetch: true, crudUpdate: true })
      const rows = settings.list.data
      // Adds the row if the list does not contain it yet, so that the group views include it. The
      // comparison of ids prevents a duplicate.
      if (row?.id && !rows.some(({ id }) => id === row.id)) rows.push(row)
      return row
    }

    const storeOrUpdateSetting = (row: SettingRow & { files_ids?: number[] }, attachable = false) => {
      // Only these fields are sent. `private` needs another name here, because it is a reserved
      // word in modules.
      const { group, key, value, private: secret, files_ids } = row
      // The file ids go along only for an attachable setting. An empty list counts as given and is
      // sent too.
      return settings.store({ group, key, value, private: secret, ...(attachable && files_ids && { files_ids }) })
    }

    // Keeps the addresses being saved in addition to the flag on the entry, because a rebuilt view
    // contains new entry objects without that flag while the save may still be running.
    const saving = new Set<string>()
    const saveOnce = async (entry: SettingEntry, save: () => Promise<SettingRow>) => {
      const address = `${entry.group}.${entry.key}`
      if (entry.loading || saving.has(address)) return
      saving.add(address)
      entry.loading = true
      try {
        return await save()
      } finally {
        // Both marks are removed also after a failure, so that the entry can be saved again.
        saving.delete(address)
        entry.loading = false
      }
    }

    const settingUpdated = (entry: SettingEntry) => saveOnce(entry, () => storeOrUpdateSetting(entry, entry.attachable))
    // The flag is set on the entry that the caller holds, while a copy with the file ids is sent.
    // An entry without files sends an empty list.
    const settingAttachmentsUpdated = (entry: SettingEntry) =>
      saveOnce(entry, () => storeOrUpdateSetting({ ...entry, files_ids: entry.files?.map(({ id }) => id) ?? [] }, true))

    /** The public settings stay, because the login page shows the tenant's name and colors. */
    const $reset = () => {
      // Picked out before the clearing and put back after it. `filter` makes a new array, so
      // emptying the old one does not touch these rows.
      const lasting = settings.list.data.filter(isPublic)
      store.clear()
      settings.list.data = lasting
    }

    return {
      ...groups,
      find,
      setting: find,
      currency,
      systemCurrency: currency,
      settingValues,
      fetchSettings,
      reloadSetting,
      storeOrUpdateSetting,
      settingUpdated,
      settingAttachmentsUpdated,
      prepareThirdPartyAuth: (provider: string) => store.read<string>(`/third-party/${provider}/auth`),
      prepareThirdPartyToken: (provider: string, payload: { access_token: string }) =>
        store.send(`/third-party/${provider}/token`, payload),
      getThirdPartyToken: (name: string) => store.read<AnyRecord | undefined>(`/third-party/tokens/${name}`),
      $reset,
    }
  },
)

/** The value of a setting: `settingOf('general.app_name')`. */
export const settingOf = (address: string) => useSettingsStore().find(address)?.value
