import { randomBytes } from 'node:crypto'
import { expect, test } from 'vitest'
import { asOwner } from '../core/callers'
import { findTenantBySubdomain } from '../core/tenants'
import { users } from '../modules/auth/tables'
import { treasuries } from '../modules/books/tables'
import { branches } from '../modules/common/tables'
import { settings } from '../modules/settings/tables'
import { company } from '../testing/suite'
import { actor } from './actor'
import { addCompany } from './add'

test('a new company is ready at once, with its owner, what every company needs and the apps that it wants', async () => {
  const { database, visitor } = await company()
  const subdomain = `own-${randomBytes(4).toString('hex')}`
  const order = { subdomain, email: 'Dina@Own.example', currency: 'usd', apps: 'crm, invoices' }
  expect(await addCompany(database, order)).toMatchObject({ email: 'dina@own.example' })
  expect((await visitor.get(`central/tenants/${subdomain}`)).body.tenant).toMatchObject({
    tenant: { state: 'installed' },
    subscription: { apps: [{ key: 'common' }, { key: 'crm' }, { key: 'invoices' }] },
  })

  const tenant = await findTenantBySubdomain({ database }, subdomain)
  const counts = await asOwner({ database, tenant }, async ({ db }) => [
    await db.$count(users),
    (await db.select().from(branches)).map(({ name }) => name),
    (await db.select().from(treasuries)).map(({ name }) => name),
    (await db.select().from(settings).orderBy(settings.key)).flatMap(({ key, value }) =>
      /country|zone/.test(key) ? value : [],
    ),
  ])
  expect(counts).toEqual([1, ['Main Branch'], ['Main Treasury (USD)'], ['US', 'America/New_York']])

  expect(await addCompany(database, { ...order, apps: 'expenses' })).not.toHaveProperty('password')
  expect((await findTenantBySubdomain({ database }, subdomain)).apps).toEqual(['common', 'crm', 'invoices', 'expenses'])

  const wrong = [
    { apps: undefined },
    { email: 'omar@own.example' },
    { subdomain: 'a b' },
    { subdomain: 'free', email: 'dina' },
    { subdomain: 'free', currency: 'XYZ' },
    { subdomain: 'free', currency: 'EUR' },
    { subdomain: 'free', country: 'XX' },
    { subdomain: 'free', apps: 'crn' },
  ]
  const refusals = await Promise.all(wrong.map(given => addCompany(database, { ...order, ...given })))
  expect(refusals).toEqual(
    [
      /already/,
      /its owner is dina@own.example/,
      /subdomain/,
      /e-mail/,
      /currency/,
      /--country/,
      /country/,
      /no app "crn"/,
    ].map(text => ({
      refused: expect.stringMatching(text),
    })),
  )
})

test('sample work is dated back, and meets the same rights as any other', async () => {
  const here = await company()
  const { user_id } = await here.member({ keys: ['common_update_customers'] })
  const on = new Date('2020-02-03T09:00:00Z')
  const clerk = actor(here, async () => user_id, { on })
  const area = await clerk.post('modules/common/resources/areas', { name: 'Dokki', country_code: 'EG' })
  expect(area.created_at).toEqual(on)
  await expect(clerk.get('modules/common/core/audits')).rejects.toThrow('refused to Mona Adel')
})
