/*
 * Checks how the settings store lays saved rows over the defined defaults, how it saves an entry,
 * and when it sends a request for the rows. Some tests write rows straight into the collection's
 * data, which is enough for the computed groups to follow. The others read what the fake server
 * has recorded.
 */
import { beforeEach, expect, test } from 'vitest'
import { fakeServer } from '../testing/fake-server'
import { useSettingsStore } from './settings'

let server: ReturnType<typeof fakeServer>
beforeEach(() => {
  server = fakeServer()
})

test('lays the saved rows over the defaults', () => {
  const settings = useSettingsStore()
  expect(settings.currency).toBe('EGP')
  const hours = [{ hours: 7, minutes: 30 }]
  // The rows cover different cases: a list saved as JSON text, a boolean saved as text, a number
  // that stays as it is, and the row from which the currency is taken.
  settings.settings.data = [
    { id: 1, group: 'shared', key: 'location_tracking_hours', value: JSON.stringify(hours) },
    { id: 2, group: 'shared', key: 'enable_location_tracking', value: 'false' },
    { id: 3, group: 'human-resources', key: 'unknown_to_us', value: 5 },
    { id: 4, group: 'general', key: 'app_currency', value: 'OMR' },
  ]
  expect(settings.shared.location_tracking_hours).toMatchObject({ id: 1, value: hours })
  expect(settings.find('shared.enable_location_tracking')?.value).toBe(false)
  // The store calls the group `human_resources`, while its rows carry 'human-resources'.
  expect(settings.setting('human_resources.unknown_to_us')?.value).toBe(5)
  // No row was saved for this key, so the value comes from its definition.
  expect(settings.settingValues.shared.approval_multi_method).toBe('any')
  expect(settings.find('shared.nothing')).toBeUndefined()
  expect(settings.find('nothing.at_all')).toBeUndefined()
  expect(settings.currency).toBe('OMR')
})

test('saves an entry once at a time and reads it back', async () => {
  const settings = useSettingsStore()
  server.replies['POST modules/settings'] = ({ data }: any) => ({ data: { ...data, id: 8 } })
  const entry = settings.find('shared.collection_base')!
  entry.value = 'private'
  const saving = settings.settingUpdated(entry)
  // The entry is marked before the first await, so the second call finds it busy and returns
  // undefined without a request.
  expect(entry.loading).toBe(true)
  expect(await settings.settingUpdated(entry)).toBeUndefined()
  await saving
  expect(entry.loading).toBe(false)
  // toEqual skips undefined properties, so an unset `private` does not disturb the comparison.
  expect(server.sent.map(({ data }) => data)).toEqual([{ group: 'shared', key: 'collection_base', value: 'private' }])
  expect(settings.find('shared.collection_base')).toMatchObject({ id: 8, value: 'private' })

  await settings.settingAttachmentsUpdated({
    ...settings.find('general.app_logo')!,
    files: [{ id: 5, name: 'logo.png', slug: 'logo' }],
  })
  // Of the attached files only the ids are sent.
  expect(server.sent[1].data).toMatchObject({ key: 'app_logo', files_ids: [5] })
})

test('a login loads the rows anew although the lookup has brought some', async () => {
  const settings = useSettingsStore()
  settings.settings.data = [{ id: 1, group: 'general', key: 'app_name', value: 'Acme' }]
  await settings.fetchSettings()
  // A row is already there, so the plain call sends nothing. The `true` below demands a request
  // all the same.
  expect(server.requests).toEqual([])
  await settings.fetchSettings({}, true)
  expect(server.requests).toEqual(['GET modules/settings'])
})
