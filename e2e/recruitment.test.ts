/*
 * Follows one hiring case through two browser pages. Huda's page publishes a job, a visitor
 * without an account opens its link at phone width and applies, and Huda's page then finds the
 * application and changes its status. Each part uses what the part before it has stored, so the
 * steps cannot change places.
 */
import { expect, test } from 'vitest'
import { choose, fromMenu, load, openPage, owner, prepare } from './browser'

test('HR publishes a job, a visitor applies with a CV, and HR marks him as fit', async () => {
  const hr = await openPage({ as: { ...owner(), email: 'huda@demo.example' } })
  const dialog = hr.getByRole('dialog')
  await load(hr, '/hr/jobs')
  await hr.getByRole('button', { name: 'Add New' }).click()
  await dialog.getByLabel('Title').fill('Night Guard')
  await dialog.getByLabel('Salary From').fill('4000')
  await dialog.getByLabel('Salary To').fill('4500')
  await choose(hr, dialog.getByLabel('City'), 'Giza')
  await dialog.locator('.jodit-wysiwyg').click()
  await hr.keyboard.type('From ten to six')
  await dialog.getByRole('button', { name: 'Add New' }).click()
  await dialog.getByPlaceholder('Enter a value').fill('Good eyes')
  await dialog.getByRole('button', { name: 'Create' }).click()
  await hr.getByRole('row', { name: /Night Guard.*Published/ }).waitFor()

  // `load` gets a path here, so the host of the stored link is dropped and its query is kept. The
  // new job has to be the first entry of the list.
  const { pathname, search } = new URL((await prepare('modules/human-resources/jobs')).data[0].link)
  const visitor = await openPage({ known: false, width: 390 })
  await load(visitor, `${pathname}${search}`)
  await visitor.getByText('Good eyes').waitFor()
  // `count()` does not wait. Without the wait for "Good eyes" before it, a page that is still
  // empty would pass too.
  expect(await visitor.getByText('4000').count()).toBe(0)
  await visitor.getByRole('button', { name: 'Apply Now' }).click()
  const submit = visitor.getByRole('button', { name: 'Submit' })
  await submit.click()
  await visitor.locator('.is-invalid').first().waitFor()
  await visitor.getByLabel('Name').fill('Ramy Saad')
  await visitor.getByLabel('Phone Number').fill('0100 123 456')
  await visitor.getByLabel('Date of Birth').fill('1991-04-05')
  await visitor.getByLabel('City').fill('Giza')
  await choose(visitor, visitor.getByRole('combobox', { name: 'Current Job' }), 'Driver')
  const cv = { name: 'cv.txt', mimeType: 'text/plain', buffer: Buffer.from('Ten years on the road') }
  // The wait for the file chooser starts before the click, since an event that fires earlier would
  // be missed.
  const [chooser] = await Promise.all([
    visitor.waitForEvent('filechooser'),
    visitor.getByRole('button', { name: 'Upload' }).click(),
  ])
  await chooser.setFiles(cv)
  await visitor.getByText('cv.txt').first().waitFor()
  await visitor.getByText("I'm not a robot").click()
  await visitor.getByRole('checkbox', { checked: true }).waitFor()
  await submit.click()
  await visitor.getByText('Your application has been sent').waitFor()

  await load(hr, '/hr/jobs')
  await fromMenu(hr, /Night Guard/, 'Job Applications')
  await fromMenu(hr, /Ramy Saad/, 'Review')
  await dialog.getByText('cv.txt').waitFor()
  await dialog.getByRole('button', { name: 'Mark as Unsuitable' }).click()
  await dialog.getByRole('button', { name: 'Mark as Suitable' }).click()
  await dialog.getByRole('button', { name: 'Edit' }).click()
  // The pattern is case-sensitive, so a row that still says "Unsuitable" does not match, and the
  // second mark must have replaced the first.
  await hr.getByRole('row', { name: /Ramy Saad.*Suitable/ }).waitFor()
})
