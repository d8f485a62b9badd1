/*
 * Checks the log of changes from the outside: records are changed through the API, then the log is
 * read back, newest entry first. The tests cover what an entry holds, who may read it, that
 * credentials stay hidden, and that changes to teams are told too. The last one compares the
 * tables that can change with the names they are shown by.
 */
import { models_translations } from '@contract/models'
import { expect, test } from 'vitest'
import { kindOf } from '../../core/columns'
import { changingTables } from '../../core/events'
import { company } from '../../testing/suite'

const audits = 'modules/common/core/audits'
const areas = 'modules/common/resources/areas'

test('the log tells who changed which fields, and can be narrowed to a member and a time', async () => {
  const { owner, member } = await company()
  const mona = await member({ apps: ['common'], keys: ['common_update_customers'] })
  const { id } = (await owner.post(areas, { name: 'Cairo', country_code: 'EG' })).body.data
  await mona.put(`${areas}/${id}`, { name: { en: 'Cairo', ar: 'القاهرة' }, country_code: 'EG' })
  // Changes nothing, so it must leave no entry: four requests give three entries.
  await mona.put(`${areas}/${id}`, { country_code: 'EG' })
  await owner.delete(`${areas}/${id}`)

  const { data } = (await owner.get(audits)).body
  expect(data.map((entry: any) => entry.event)).toEqual(['deleted', 'updated', 'created'])
  // The area was created with a plain string, which was stored for both languages, so the old
  // Arabic name is 'Cairo' too.
  expect(data[1]).toMatchObject({
    user: { id: mona.user_id, name: 'Mona Adel' },
    auditable_type: 'areas',
    auditable_id: id,
    old_values: { name: { en: 'Cairo', ar: 'Cairo' } },
    new_values: { name: { en: 'Cairo', ar: 'القاهرة' } },
  })
  expect(Object.keys(data[1].old_values)).toEqual(['name'])
  // A deletion keeps the whole last state of the record as old values, and has no new ones.
  expect([data[0].old_values, data[0].new_values]).toEqual([
    { ...data[1].new_values, country_code: 'EG', created_at: expect.any(String), updated_at: expect.any(String) },
    {},
  ])

  const found = async (query: string) => (await owner.get(`${audits}?${query}`)).body.total
  expect(await found(`member_id=${mona.id}`)).toBe(1)
  expect(await found('date_range[]=2020-01-01&date_range[]=2020-02-01')).toBe(0)
  expect((await mona.get(audits)).status).toBe(403)
})

test('a changed setting is named, but never a credential', async () => {
  const { owner } = await company()
  const change = (group: string, key: string, value: unknown) => owner.post('modules/settings', { group, key, value })
  await change('general', 'app_name', 'Nile Trading')
  await change('third_party', 'mail_smtp_integration', JSON.stringify({ host: 'mail.example', password: 'hush' }))
  const { data } = (await owner.get(audits)).body
  // The key of the integration is still told, while its value is masked. An ordinary setting shows
  // its value.
  expect(data.map((entry: any) => entry.new_values)).toEqual([
    { mail_smtp_integration: '••••••' },
    { app_name: 'Nile Trading' },
  ])
  // Searches the whole answer, so the password may not slip through in another field, such as the
  // old values.
  expect(JSON.stringify(data)).not.toContain('hush')
})

test('what decides whose records a member sees is told too: who is in a team, and where it hangs', async () => {
  const { owner, member } = await company()
  const mona = await member()
  const teams = 'modules/team/teams'
  const { id } = (await owner.post(teams, { name: 'Sales', member_ids: [owner.id] })).body.data
  await owner.put(`${teams}/${id}`, { member_ids: [owner.id, mona.id] })
  // The same members in another order are no change. An entry for it would push `joined` out of
  // its place below.
  await owner.put(`${teams}/${id}`, { member_ids: [mona.id, owner.id] })
  // The entry without an id creates a team, and Sales is then hung beneath it, which gives two
  // entries.
  await owner.put(`${teams}/rebuild`, { tree: [{ name: 'Board', children: [{ id }] }] })
  const [moved, made, joined, first] = (await owner.get(audits)).body.data
  expect([moved.new_values, made.event]).toEqual([{ parent_id: made.auditable_id }, 'created'])
  expect([joined.old_values, first.event]).toEqual([{ member_ids: [owner.id] }, 'created'])
})

test('every kind of record that can be changed has a name to be told by', async () => {
  await company()
  const kinds = [...changingTables].map(kindOf).filter(kind => !kind.startsWith('Test'))
  // Compares the list itself with an empty one, so a failure names the kinds that lack a
  // translation.
  expect(
    kinds.filter(kind => !models_translations[kind]),
    'missing in `contract/models.ts`',
  ).toEqual([])
})
