/*
 * Runs the settings endpoints for freshly made companies and checks who may read or write what,
 * how values are kept, and what a refused change leaves behind. Within a test the steps build on
 * each other: later expectations rely on what earlier posts stored. The mail test also sets the
 * shared `drivers.mail` and has to remove it again for its second half.
 */
import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { drivers } from '../../core/outbox'
import { company } from '../../testing/suite'
import { settings } from './tables'

const at = 'modules/settings'

test('members neither get nor write what is the owner’s; both keep their texts as they are', async () => {
  const { owner, member, tenant, database } = await company()
  const [plain, admin] = [await member(), await member({ keys: ['admin'] })]
  const secret = { group: 'third_party', key: 'mail_smtp_integration', value: '{"password":"hidden"}' }
  expect((await owner.post(at, secret)).body.data).toMatchObject(secret)
  expect((await admin.post(at, secret)).status).toBe(403)
  // Twenty digits with leading zeros: as a JavaScript number it would lose the zeros and the exact
  // last digits, so an equal string proves that it stayed text.
  const number = { group: 'invoices', key: 'vat_no', value: '00123456789012345678' }
  expect((await plain.post(at, number)).status).toBe(403)
  expect((await admin.post(at, number)).status).toBe(200)

  const keysOf = async (caller: typeof owner) => (await caller.get(at)).body.data.map((row: any) => row.key)
  expect(await keysOf(owner)).toEqual(['mail_smtp_integration', 'vat_no'])
  expect(await keysOf(admin)).toEqual(['vat_no'])
  expect((await plain.get(`${at}/invoices.vat_no`)).body.data.value).toBe(number.value)
  expect((await plain.get(`${at}/third_party.mail_smtp_integration`)).status).toBe(403)

  // Reads the row past the endpoint, because `open` would decrypt the value there.
  const [row] = await database.tenant(tenant.id, db => db.select().from(settings).where(eq(settings.key, secret.key)))
  expect(JSON.stringify(row)).not.toContain('hidden')
  const columns = { group: 'crm', key: 'quotation_dynamic_columns', value: [] }
  expect((await plain.post(at, columns)).status).toBe(403)
  // Writes the sealed object into another setting. It must come back unchanged, as `open` goes by
  // the definition of the setting and not just by the shape of the value.
  const smuggled = await (
    await member({ apps: ['quotations'] })
  ).post(at, { group: 'crm', key: 'quotation_dynamic_columns', value: row.value })
  expect(smuggled.body.data.value).toEqual(row.value)
})

test('a setting is stored once, unknown ones are refused, and the currency stays', async () => {
  const { owner } = await company()
  const save = (key: string, value: unknown) => owner.post(at, { group: 'general', key, value })
  const first = (await save('app_colors', { main: '#111' })).body.data
  // The same id shows that the row was updated, and the array replaces the object instead of being
  // merged with it.
  expect((await save('app_colors', ['#222'])).body.data).toMatchObject({ id: first.id, value: ['#222'] })
  expect((await save('unheard_of', 1)).status).toBe(422)

  expect((await owner.get(`${at}/general.app_currency`)).body.data).toMatchObject({ id: null, value: null })
  expect((await save('app_currency', 'EGP')).status).toBe(200)
  // The repeat shows that the refusal below depends on a different value, not on a second save.
  expect((await save('app_currency', 'EGP')).status).toBe(200)
  expect((await save('app_currency', 'USD')).status).toBe(422)
  expect((await owner.get(`${at}/general.app_currency`)).body.data.value).toBe('EGP')
})

test('secure access keeps members out of other networks, but never the owner', async () => {
  const { owner, member } = await company()
  const [guard, clerk] = [await member({ keys: ['common_access_security_settings'] }), await member()]
  const save = (key: string, value: unknown) => guard.post(at, { group: 'security', key, value })
  const pair = (...ids: number[]) =>
    guard.post(`${at}/secure-access-whitelists`, { data: ids.map(member_id => ({ address: 'local', member_id })) })
  const enters = async (caller: typeof owner) => (await caller.get('auth/user')).status === 200

  await save('secure_access', true)
  // The address list is still empty, which admits everybody despite the switch.
  expect(await enters(clerk)).toBe(true)
  await save('address_whitelist', ['10.0.0.1', 'local'])
  expect((await pair(guard.id, 999_999)).status).toBe(422)
  // Had the valid pair of the refused request been stored, 'local' would now be reserved for the
  // guard and the clerk kept out.
  expect(await enters(clerk)).toBe(true)
  expect((await pair(guard.id)).body.data).toMatchObject([
    { address: 'local', member: { user: { id: guard.user_id } } },
  ])
  expect([await enters(guard), await enters(clerk), await enters(owner)]).toEqual([true, false, true])
  const [told] = (await owner.get('modules/common/core/audits')).body.data
  expect(told.new_values).toEqual({ address_members: ['local: Mona Adel'] })
  // The guard's pair for 'local' remains, but the address list is checked before the pairs.
  await save('address_whitelist', ['10.0.0.1'])
  expect([await enters(guard), await enters(owner)]).toEqual([false, true])
})

test('tokens of outside services are for the owner; members get only that of the shared drive', async () => {
  const { owner, member } = await company()
  const clerk = await member()
  const tokens = `${at}/third-party/tokens`
  expect((await owner.post(`${at}/third-party/facebook/token`, { access_token: 'abc' })).status).toBe(200)
  expect((await owner.get(`${tokens}/facebook_oauth`)).body).toEqual({ token: 'abc' })
  expect((await clerk.get(`${tokens}/facebook_oauth`)).status).toBe(403)
  // No such token is stored, so the permission shows as an empty answer instead of a 403.
  expect((await clerk.get(`${tokens}/google_oauth`)).body).toBeNull()
})

test('the page that stands in for Google completes the sign-in of the company that has opened it', async () => {
  const { owner, visitor } = await company()
  const other = await company()
  const isAuthed = async (caller: typeof owner) =>
    (await caller.get(`${at}/third_party.google_oauth_authed`)).body.data.value
  // The answer is a full address; the part after `/tenancy/` keeps the query with the state.
  const page = new URL((await owner.get(`${at}/third-party/google/auth`)).body).href.split('/tenancy/')[1]
  expect((await visitor.get(page)).body).toContain('<form')
  // The first nine characters of the state are overwritten, so it cannot be unsealed and nothing
  // is stored.
  await visitor.post(page.replace(/state=.{9}/, 'state=forged000'))
  expect(await isAuthed(owner)).toBeNull()
  await visitor.post(page)
  // The visitor belongs to no company here; the state alone decides which one is marked.
  expect([await isAuthed(owner), await isAuthed(other.owner)]).toEqual([true, null])
})

test('the second factor is turned on only when a mail with a code would arrive', async () => {
  const { owner } = await company()
  const save = (value: unknown) => owner.post(at, { group: 'security', key: 'two_fa_disabled', value })
  expect((await save(false)).body.errors).toEqual({ mail: ['No provider is set up'] })
  const mails: string[] = []
  drivers.mail = async ({ to }) => mails.push(to)
  expect((await save(false)).status).toBe(200)
  // The factor is already on, so no second mail goes out; the count at the end relies on that.
  expect((await save(false)).status).toBe(200)
  delete drivers.mail

  // Nor is it lost by other mail settings, as long as the codes are needed.
  const mailBy = (key: string, value: unknown) => owner.post(at, { group: 'third_party', key, value })
  expect((await mailBy('mail_driver', 'postmark')).body.errors).toEqual({ mail: ['No provider is set up'] })
  expect((await mailBy('mail_smtp_integration', { host: 'mail.example' })).status).toBe(200)
  expect((await owner.get(`${at}/third_party.mail_driver`)).body.data.value).not.toBe('postmark')
  // Without a provider this is no sender.
  const issuer = { group: 'invoices', key: 'issuer_email', value: 'billing@nile.example' }
  expect((await owner.post(at, issuer)).status).toBe(200)
  expect((await save(true)).status).toBe(200)
  // The change refused above passes now, since no codes are needed.
  expect((await mailBy('mail_driver', 'postmark')).status).toBe(200)
  expect(mails).toEqual([owner.email])
})
