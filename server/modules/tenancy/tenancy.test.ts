/*
 * Checks through real requests what the lookup reveals to different callers, what maintenance
 * blocks and how client logs are limited. Each test creates its own company, so their data do not
 * mix.
 */
import { eq } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { tenants } from '../../core/tenants'
import { company } from '../../testing/suite'
import { clientLogs } from './tables'

test('the lookup tells a visitor what is public, and a member who he is and what he may read', async () => {
  const { tenant, owner, member, visitor } = await company()
  const other = await company()
  const clerk = await member({ apps: ['crm'], keys: ['common_create_customers'] })
  // The three settings differ in who may read them: a visitor gets only app_name, the clerk also
  // collection_base, and the owner all three.
  for (const [group, key] of ['general.app_name', 'shared.collection_base', 'shared.mail_driver_data'].map(address =>
    address.split('.'),
  ))
    await owner.post('modules/settings', { group, key, value: 'x' })
  const lookUp = async (token?: string) =>
    (await visitor.get(`central/tenants/${tenant.subdomain}`, token ? { authorization: `Bearer ${token}` } : {})).body
  const keysOf = (answer: any) => answer.settings.map((row: any) => row.key)

  const open = await lookUp()
  expect(open).toMatchObject({
    tenant: {
      tenant: { public_key: tenant.public_key, subdomain: tenant.subdomain, state: 'installed' },
      owner: { name: 'Mona Adel' },
      maintenance: 0,
    },
  })
  expect(open.tenant.subscription.apps).toContainEqual({ key: 'crm' })
  expect(open.user).toBeUndefined()
  expect(keysOf(open)).toEqual(['app_name'])

  const known = await lookUp(clerk.token)
  expect(known).toMatchObject({ user: { id: clerk.user_id }, member: { id: clerk.id, is_owner: false, apps: ['crm'] } })
  expect(JSON.stringify(known)).not.toContain('password')
  expect(keysOf(known)).toEqual(['app_name', 'collection_base'])
  expect(keysOf(await lookUp(owner.token))).toHaveLength(3)
  // A token from another company does not make the lookup fail; its holder is answered like a
  // visitor.
  expect((await lookUp(other.owner.token)).user).toBeUndefined()
  expect((await visitor.get('central/tenants/nobody')).status).toBe(404)
})

test('a tenant under maintenance answers only the lookup', async () => {
  const { tenant, database, visitor, owner } = await company()
  const change = (values: Partial<typeof tenants.$inferInsert>) =>
    database.system(db => db.update(tenants).set(values).where(eq(tenants.id, tenant.id)))
  // Maintenance is answered as the seconds that remain. With 90 seconds set, expecting more than
  // 85 leaves up to 5 for a slow run.
  await change({ maintenance_until: new Date(Date.now() + 90_000) })
  const path = `central/tenants/${tenant.subdomain}`
  expect((await visitor.get(path)).body.tenant.maintenance).toBeGreaterThan(85)
  expect((await owner.get('auth/user')).status).toBe(503)
})

test('client logs are kept in their own language, and only so many from one address', async () => {
  const { tenant, database, visitor } = await company()
  const data = Buffer.from('خطأ في الصفحة').toString('base64')
  // All 25 requests run at once, so the limit of 20 must also hold for simultaneous ones. The 5
  // surplus logs are dropped silently, which is why each answer still has status 200 and only the
  // stored rows show the limit.
  const answers = await Promise.all(Array.from({ length: 25 }, () => visitor.post('client-logs', { data })))
  expect(new Set(answers.map(({ status }) => status))).toEqual(new Set([200]))
  const logs = await database.tenant(tenant.id, db => db.select().from(clientLogs))
  expect(logs.map(({ content }) => content)).toEqual(Array(20).fill('خطأ في الصفحة'))
})
