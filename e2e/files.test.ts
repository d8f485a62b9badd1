import { expect, test } from 'vitest'
import { load, openPage, owner, prepare } from './browser'

const pdf = (name: string) => ({ name, mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.4') })
const png = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

test('three files at once go into the open folder, one of them failing, and stay there', async () => {
  const page = await openPage({ as: owner(), expected: /500/ })
  await load(page, '/resources/files')
  const card = (name: string) => page.locator('.entry-card', { hasText: name })
  await page.getByRole('button', { name: 'Create Folder' }).click()
  await page.getByRole('textbox', { name: 'Name' }).fill('عقود 2026')
  await page.getByRole('button', { name: 'Create', exact: true }).click()
  await card('عقود 2026').dblclick()
  // Uploads are meant for the open folder, so the empty folder must be on screen before a file is
  // chosen.
  await page.getByText('This folder is empty').waitFor()

  // `&&` counts POST requests alone, so other requests to the same address do not move the
  // counter. Just the second upload gets a 500; later ones, a repeated one included, pass.
  let uploads = 0
  await page.route('**/fm/entries', route =>
    route.request().method() === 'POST' && ++uploads === 2
      ? route.fulfill({ status: 500, json: {} })
      : route.continue(),
  )
  // The wait starts before the click that causes the event and is awaited after it; the other way
  // round, the event could be missed or never come.
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Upload File' }).click()
  await (await chooser).setFiles([pdf('عقد الإيجار.pdf'), pdf('lost.pdf'), pdf('offer.pdf')])
  await page.locator('.upload-queue', { hasText: 'Failed' }).waitFor()
  await card('offer.pdf').waitFor()
  await page.locator('.upload-queue').waitFor({ state: 'detached' })

  await load(page, '/resources/files')
  await card('عقود 2026').dblclick()
  await card('عقد الإيجار.pdf').waitFor()
  expect(await page.locator('.entry-card').count()).toBe(3)
  await page.getByRole('button', { name: 'Actions: offer.pdf' }).click()
  await page.getByText('Delete', { exact: true }).click()
  await page.getByRole('button', { name: 'OK' }).click()
  await card('offer.pdf').waitFor({ state: 'detached' })
})

test('a form waits for its file, also when the tab with the file was left', async () => {
  const sale = { client_type: 'anonymous', to_name: 'Logo Sale', is_draft: true }
  const items = [{ name: 'Paper', quantity: 1, currency_price: 100 }]
  const { data: invoice } = await prepare('modules/invoices/invoices', { ...sale, items })
  const template = { name: 'Letter', target: 'crm-customer-quotation', content: '<p>Dear</p>' }
  const { data: letter } = await prepare('modules/common/printable-templates', template)
  const page = await openPage({ as: owner() })
  const tab = (name: string) => page.locator('.n-tabs-tab', { hasText: name })

  // Each entry holds the address, the tab with the file, another tab, the save button and the
  // request field that must carry the file's id.
  for (const [path, ofFile, another, save, images] of [
    [`/invoices/sales/${invoice.id}/edit`, 'Issuer', 'Payment', 'Save as Draft', 'logo_file_ids'],
    [`/resources/printable-templates/edit/${letter.id}`, 'Basic', 'Template', 'Update', 'header_image_ids'],
  ]) {
    // The promise runs its function at once, so `arrive` already releases the upload when the
    // route is set. Until it is called, POST requests are held and others pass.
    let arrive = () => {}
    const arrived = new Promise<void>(resolve => (arrive = resolve))
    await page.route('**/fm/entries', async route => {
      if (route.request().method() === 'POST') await arrived
      await route.continue()
    })
    await load(page, path)
    await tab(ofFile).click()
    const chooser = page.waitForEvent('filechooser')
    await page.locator('.attachments .add').first().click()
    await (await chooser).setFiles({ name: 'logo.png', mimeType: 'image/png', buffer: png })
    await tab(another).click()
    const press = () => page.getByRole('button', { name: save, exact: true }).click()
    await press()
    await page.getByText('Please wait until the files are uploaded').waitFor()
    arrive()
    // The tile must be visible, although the test itself does not click back to the tab it left.
    await page.locator('.attachments .tile', { hasText: 'logo.png' }).waitFor()
    // Waiting and pressing start together, so a quick request is not missed. The request is
    // recognised by the field name in its body, and `?.` passes over those without a body.
    const [sent] = await Promise.all([page.waitForRequest(request => !!request.postData()?.includes(images)), press()])
    expect(sent.postDataJSON()[images]).toHaveLength(1)
    await page.unroute('**/fm/entries')
  }
})

test('a user changes picture and password, and logs in with the new one', async () => {
  // A user of its own, since a new password would lock out tests that share the account.
  const user = { email: 'salma@demo.example', password: 'Nile-River-26' }
  await prepare('modules/common/resources/users', { ...user, first_name: 'Salma', gender: 'female' })
  const page = await openPage({ as: user, expected: /422/ })
  await load(page, '/my')
  await page.waitForURL('**/my/profile')
  const chooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Change Image' }).click()
  await (await chooser).setFiles({ name: 'me.png', mimeType: 'image/png', buffer: png })
  await page.locator('.profile img').waitFor()

  await page.getByRole('link', { name: 'Password' }).click()
  const change = async (from: string, to: string, confirmation = to) => {
    await page.getByLabel('Current Password').fill(from)
    // Anchored, since 'Confirm New Password' contains the same words.
    await page.getByLabel(/^New Password/).fill(to)
    await page.getByLabel('Confirm New Password').fill(confirmation)
    await page.locator('form.password [type=submit]').click()
  }
  // Neither refused attempt may change anything: the last call still gives the first password as
  // the current one.
  await change(user.password, 'Delta-Wind-27', 'Delta-Wind-28')
  await page.locator('.invalid-feedback', { hasText: 'New Password' }).waitFor()
  await change('not this one', 'Delta-Wind-27')
  await page.getByText('Current Password is not valid').waitFor()
  const changed = page.waitForResponse(answer => answer.url().endsWith('account/password') && answer.ok())
  await change(user.password, 'Delta-Wind-27')
  await changed

  const again = await openPage({ as: { ...user, password: 'Delta-Wind-27' } })
  await load(again, '/my/profile')
  await again.locator('.profile img').waitFor()
})
