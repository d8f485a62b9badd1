/*
 * Builds a form with a list, an attachment and an action that makes a lead, and has a visitor
 * answer it in Arabic. The answer is then checked in four places: the table of submissions, the
 * stored file, the new lead and the exported summary. The member's page stays open throughout,
 * while the visitor has a page of his own that knows no account.
 */
import { setTimeout } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { choose, fromMenu, load, openedBy, openPage, owner, prepare } from './browser'

const mona = () => ({ ...owner(), email: 'mona@demo.example' })

const picture = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

test('a member publishes a form, a visitor fills it in on an Arabic phone, and its answers make a lead and a summary', async () => {
  const page = await openPage({ as: mona(), pdfViewer: true })
  await load(page, '/sfs/forms')
  await page.getByRole('button', { name: 'Add New' }).click()
  await page.getByLabel('Form name').fill('Broken Chairs')
  await page.getByText('Form Structure').click()
  for (const field of ['Select list field', 'Attachments field']) {
    await page.getByRole('button', { name: 'Add Field' }).click()
    await page.getByRole('dialog').getByRole('button', { name: field }).click()
  }
  // `nth` counts from zero, so this opens the fourth field. It must be the select list, since the
  // next steps give it an option, and a new form with more or fewer fields of its own would shift
  // the number.
  await page.getByRole('button', { name: 'Field Settings' }).nth(3).click()
  await page.getByRole('button', { name: 'Create', exact: true }).click()
  await page.getByLabel('Enter option label').fill('Armrest')
  await page.getByRole('button', { name: 'Back', exact: true }).click()
  await page.getByText('Actions', { exact: true }).click()
  await page.getByRole('button', { name: 'Add Action' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Actions Lead' }).click()
  await choose(page, page.getByRole('dialog').locator('.n-select').first(), 'Name', { typed: false })
  await page.getByRole('dialog').getByRole('button', { name: 'Update', exact: true }).click()
  await page.getByRole('button', { name: 'Save Form' }).click()
  await page.getByRole('row', { name: /Broken Chairs.*Published.*0 Submissions/ }).waitFor()

  const { link } = (await prepare('modules/sfs/forms?search=Broken Chairs')).data[0]
  const { pathname, search } = new URL(link)
  const phone = await openPage({ known: false, width: 390 })
  // The link must already have a query, because the language is joined to it with `&`.
  await load(phone, `${pathname}${search}&lang=ar`)
  const submit = phone.getByRole('button', { name: 'تقديم' })
  await submit.click()
  await phone.locator('.is-invalid').waitFor()
  await phone.getByLabel('الاسم').fill('هالة نصر')
  await choose(phone, phone.locator('.n-select'), 'Armrest', { typed: false })
  // The form waits for a picture that is still on its way.
  await phone.route('**/upload', async route => {
    // This is the promise version from `node:timers/promises`. The global `setTimeout` would
    // return at once and hold nothing back.
    await setTimeout(1500)
    await route.continue()
  })
  await phone.locator('input[type=file]').setInputFiles({ name: 'chair.png', mimeType: 'image/png', buffer: picture })
  await phone.getByText('أنا لست روبوتًا').click()
  await phone.getByRole('checkbox', { checked: true }).waitFor()
  await submit.click()
  await phone.getByText('تم تقديم النموذج بنجاح!').waitFor()
  // The address is now opened without its query, and the page has to answer with a status message
  // that has a heading.
  await load(phone, pathname)
  await phone.getByRole('status').getByRole('heading').waitFor()

  await fromMenu(page, /Broken Chairs/, 'View Submissions')
  const sent = page.getByRole('row', { name: /هالة نصر/ })
  await sent.getByText('Armrest').waitFor()
  const file = await sent.getByRole('link', { name: 'chair.png' }).getAttribute('href')
  expect((await page.request.get(file!)).headers()['content-type']).toBe('image/png')
  const [lead] = (await prepare('modules/crm/leads')).data
  // The company is the visitor's answer to the name field, which the action was told to use.
  // `toMatchObject` ignores the other fields of the lead.
  expect(lead).toMatchObject({ company: 'هالة نصر', referral: 'Website', representative: { name: 'Mona Adel' } })

  await load(page, '/sfs/reports/form-summary')
  await choose(page, page.locator('.n-base-selection').first(), 'Broken Chairs')
  await page.getByText('1 Answers').first().waitFor()
  await page.getByRole('button', { name: 'Export' }).click()
  const pdf = await openedBy(page, () => page.getByRole('dialog').getByRole('button', { name: 'Print' }).click())
  // Reading as latin1 turns each byte into one character, so binary data cannot spoil the match.
  // `[^]` also matches line breaks, and the end mark shows that the file was not cut off.
  expect(pdf.toString('latin1')).toMatch(/^%PDF-[^]+%%EOF\s*$/)
})
