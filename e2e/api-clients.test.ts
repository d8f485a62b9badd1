import { expect, test } from 'vitest'
import { load, openPage, owner } from './browser'

test('an outside program does what its one right allows and nothing else, and the audit log names every author', async () => {
  const page = await openPage({ as: owner() })
  await load(page, '/settings/api')
  // Other tests create clients at the same time.
  const [answer] = await Promise.all([
    page.waitForResponse(response => response.request().method() === 'POST' && /api\/clients$/.test(response.url())),
    page.getByRole('button', { name: 'Generate API Client' }).click(),
  ])
  const { id } = (await answer.json()).data
  const row = page.getByRole('row', { name: new RegExp(`\\b${id}@demo\\.`) })
  await row.getByRole('button', { name: 'Show key' }).click()
  const [identity, key] = [await row.locator('strong').innerText(), await row.locator('code').innerText()]
  const publicKey = await page.locator('.public-key').innerText()

  const send = async (method: string, path: string, body?: object) => {
    const headers = {
      'tenant-key': publicKey,
      authorization: `Basic ${btoa(`${identity}:${key}`)}`,
      'content-type': 'application/json',
    }
    const address = new URL(`/tenancy/modules/common/resources/${path}`, page.url())
    return (await fetch(address, { method, headers, body: JSON.stringify(body) })).status
  }
  expect(await send('POST', 'filters', { name: 'Ordered online' })).toBe(403)

  await row.getByRole('button', { name: 'Actions' }).click()
  await page.getByRole('menuitem', { name: 'Edit Permissions' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('switch', { name: 'Shared Resources' }).click()
  await dialog.getByRole('button', { name: 'Shared Resources' }).click()
  await dialog.getByRole('switch', { name: 'Create data filters' }).click()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await dialog.waitFor({ state: 'detached' })

  expect(await send('POST', 'filters', { name: 'Ordered online' })).toBe(200)
  expect(await send('DELETE', 'filters/1')).toBe(403)
  expect(await send('POST', 'currency-exchange-rates', {})).toBe(403)

  await load(page, '/core/audits')
  const entry = (text: RegExp) => page.getByRole('listitem').filter({ hasText: text }).first()
  await entry(new RegExp(`API Client #${id} has\\s+Created\\s+Filter`)).waitFor()
  const changed = entry(new RegExp(`Omar Hassan has\\s+Updated\\s+API Client\\D*${id}\\b`))
  await changed.getByRole('button', { name: 'permissions' }).click()
  await changed.getByText('permissions: [] to ["access_common","common_create_filters"]').waitFor()
})
