/*
 * Checks tasks in three settings: on the board of a new project, in the dialog of a meeting, and
 * in an editor whose picture is still being stored. The first test builds on itself, as the task
 * that is moved is also the one that gets the comment a colleague opens. Only the meeting test
 * uses `prepare`, once to create the meeting and once to read back the stored task.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { choose, fromMenu, load, openPage, owner, prepare } from './browser'

const member = (name: string) => ({ ...owner(), email: `${name}@demo.example` })
/**
 * Asks only for `getByRole`, so it takes a whole page as well as a dialog.
 */
const button = (within: Pick<Page, 'getByRole'>, name: string | RegExp) => within.getByRole('button', { name })

test('a project gets two groups, a task moves under a filter, and a colleague opens its comment from his bell', async () => {
  const page = await openPage({ as: member('mona') })
  await page.context().grantPermissions(['geolocation'])
  await page.context().setGeolocation({ latitude: 30.05, longitude: 31.23 })
  await load(page, '/tm/projects')
  // A locator is looked up anew at each use, so this one serves the dialogs for the project, the
  // groups and the tasks in turn.
  const dialog = page.getByRole('dialog')
  await button(page, 'Add New').click()
  const project = 'Paint the office'
  // The missing field is on the other tab, which opens.
  await dialog.getByRole('tab', { name: 'Members' }).click()
  await button(dialog, 'Create').click()
  await dialog.getByLabel('Name').fill(project)
  await button(dialog, 'Create').click()
  await page.getByRole('row', { name: project }).getByText('No customer').click()
  await button(page, 'Board').click()
  const column = (name: string) => page.getByRole('region', { name, exact: true })
  for (const name of ['Planned', 'Under Way']) {
    await button(page, 'Create Group').click()
    await dialog.getByLabel('Name').fill(name)
    await button(dialog, 'Create').click()
    await column(name).waitFor()
  }
  for (const name of ['Red door', 'Order paint', 'Red wall']) {
    await button(page, 'New Task: Planned').click()
    await dialog.getByLabel('Name').fill(name)
    // Karim gets this task only, and the comment written on it later has to show up among his
    // notifications.
    if (name === 'Red wall') await choose(page, dialog.getByLabel('Assigned To'), 'Karim')
    await button(dialog, /Add$/).click()
    await column('Planned').getByText(name).waitFor()
  }

  await page.getByPlaceholder('Search tasks').fill('red')
  // "red" fits "Red door" and "Red wall" but not "Order paint", which leaves two of the three
  // cards.
  await expect.poll(() => column('Planned').getByRole('article').count()).toBe(2)
  // Starts to listen before the drag, because the answer can arrive as soon as the mouse button is
  // released.
  const stored = page.waitForResponse(/reorder$/)
  await button(page, 'Move: Red wall').hover()
  await page.mouse.down()
  // Two heights make the pointer move within the list, not just arrive in it, before the card is
  // dropped.
  for (const y of [8, 12])
    await column('Under Way')
      .locator('.drag-list')
      .hover({ position: { x: 80, y } })
  await page.mouse.up()
  expect((await stored).status()).toBe(200)
  // After a reload the board is drawn from stored data, so the card must have been moved on the
  // server too.
  await page.reload()
  await load(page, page.url())
  await column('Under Way').getByText('Red wall').waitFor()

  await button(page, 'Task Details: Red wall').click()
  const drawer = page.getByRole('dialog')
  await button(drawer, 'Start timer').click()
  await button(drawer, 'Stop timer').click()
  await button(drawer, 'Start timer').waitFor()
  await drawer.getByPlaceholder('Write a comment...').click()
  await drawer.locator('[contenteditable=true]').fill('Two coats, please.')
  await button(drawer, 'Publish').click()
  await drawer.getByRole('article').getByText('Two coats, please.').waitFor()

  const karim = await openPage({ as: member('karim') })
  await load(karim, '/tm/tasks')
  await karim.getByRole('button', { name: /^Notifications/ }).click()
  await karim.getByText('Mona Adel: Two coats, please.').first().click()
  await karim.getByRole('dialog').getByRole('article').getByText('Two coats, please.').waitFor()

  await load(page, '/tm/dashboard')
  const hours = page.locator('.figure-card', { hasText: 'Total Hours' })
  // Takes the first run of digits, so "112.5" counts as 112. While no number is shown the result
  // is NaN, which is not greater than 50, and the poll goes on.
  await expect.poll(async () => Number(/\d+/.exec(await hours.innerText())?.[0])).toBeGreaterThan(50)
})

test('a task hangs on a meeting', async () => {
  const { data } = await prepare('modules/common/meetings', { title: 'Spring sale', starts_at: new Date() })
  const page = await openPage({ as: member('mona') })
  await load(page, '/opsi/meetings')
  await fromMenu(page, /Spring sale/, 'Edit')
  // The dialog for the task opens while this one is still there, so both are found by their names.
  const meeting = page.getByRole('dialog', { name: 'Edit Meeting' })
  await meeting.getByText('Tasks', { exact: true }).click()
  await button(meeting, 'Add New').last().click()
  const dialog = page.getByRole('dialog', { name: 'Create Task' })
  await dialog.getByLabel('Name').fill('Print the posters')
  await choose(page, dialog.getByLabel('Project'), 'Tidy')
  await choose(page, dialog.getByLabel('Group'), 'To Do')
  await button(dialog, 'Save and Close').click()
  await meeting.getByText('Print the posters').waitFor()
  const type = encodeURIComponent(data.model_name)
  // An array in `toMatchObject` must also have the same length, so the meeting has exactly this
  // one task.
  expect((await prepare(`modules/tm/tasks?taskable_id=${data.id}&taskable_type=${type}`)).data).toMatchObject([
    { name: 'Print the posters', group: { name: 'To Do' } },
  ])
})

test('a task is not saved before the picture in its text is stored', async () => {
  const page = await openPage({ as: owner() })
  await load(page, '/tm/tasks/view/1')
  let letThrough = () => {}
  // The function given to a promise runs at once, so `letThrough` already releases the upload when
  // the route is set up.
  const held = new Promise<void>(resolve => (letThrough = resolve))
  await page.route('**/fm/entries', async route => {
    // Only the upload is held back. Other requests to this address pass straight away.
    if (route.request().method() === 'POST') await held
    await route.continue()
  })
  const text = page.locator('.record-form [contenteditable=true]')
  await text.evaluate(async editor => {
    // The picture and the paste event are made inside the page, since a `File` or a `DataTransfer`
    // cannot be handed over from the test.
    const canvas = Object.assign(document.createElement('canvas'), { width: 30, height: 20 })
    const picture = await new Promise<Blob>(resolve => canvas.toBlob(blob => resolve(blob!), 'image/png'))
    const clipboardData = new DataTransfer()
    clipboardData.items.add(new File([picture], 'plan.png', { type: 'image/png' }))
    editor.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  })
  const save = () => button(page, 'Update').click()
  await save()
  await page.getByText('Please wait until the files are uploaded, then save.').waitFor()
  letThrough()
  // The mark on the picture goes away when its upload is done, and only then can the second save
  // succeed.
  await text.locator('img:not([data-uploading])').waitFor()
  // `waitForRequest` comes first in the array, so it is already listening when the click is made.
  const [sent] = await Promise.all([page.waitForRequest(/tm\/tasks\/1$/), save()])
  expect(sent.postData()).toContain('plan.png')
})
