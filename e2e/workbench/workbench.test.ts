/*
 * Tries single components of the client on a small page of their own, against a real API and
 * database. The server starts once for all tests; `open` signs a user in and picks the part to
 * show by the hash of the address. That part writes its state as JSON into an `output` element,
 * which `shown` reads, so a test can compare what a user sees with what the component hands on. As
 * the state follows an action with a delay, it is mostly polled.
 */
import dayjs from 'dayjs'
import { sql } from 'drizzle-orm'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { bookAppointment } from '../../server/modules/team/appointments'
import type { newCompany } from '../../server/testing/company'
import { salesTeam } from '../../server/testing/crm'
import { inRequest } from '../../server/testing/request'
import { company, suite } from '../../server/testing/suite'
import { outbox } from '../../server/core/outbox'
import { openPage, plantedHandler } from '../browser'
import { serveWorkbench } from './serve'

let bench: Awaited<ReturnType<typeof serveWorkbench>>
beforeAll(async () => {
  const { app, database } = await suite()
  bench = await serveWorkbench(app, database)
})
afterAll(() => bench.stop())

type Company = Awaited<ReturnType<typeof newCompany>>

/**
 * The entries are put into the local storage before any script of the page runs, and again on each
 * reload, so the user stays signed in. `kept` comes last and can replace the entries above it;
 * some parts take their starting value from its `workbench`.
 */
const open = async (
  name: string,
  here: Company,
  { as = here.owner, kept = {}, expected = undefined as RegExp | undefined } = {},
) => {
  const page = await openPage({ known: false, expected })
  await page.addInitScript(
    values => Object.entries(values).forEach(([key, value]) => localStorage.setItem(key, value)),
    {
      qv_tenant_subdomain: here.tenant.subdomain,
      qv_tenant_key: here.tenant.public_key,
      qv_tenant_auth: JSON.stringify(as.token),
      ...kept,
    },
  )
  await page.goto(`${bench.address}/#${name}`)
  return page
}
/**
 * Waits for the element but not for a certain value, so callers poll where the state may still
 * change.
 */
const shown = async (page: Page) => JSON.parse(await page.locator('output').innerText())
/**
 * The menu of the picker used before fades out first. While it is still there, a search for
 * options could find those of the wrong menu.
 */
const openPicker = async (page: Page, name: string) => {
  await page.locator('.n-base-select-menu:visible').waitFor({ state: 'detached' })
  await page.locator(`[data-test=${name}] .n-select`).click()
}

test('pickers search once for what was typed, keep the first list, and offer what is chosen first', async () => {
  const here = await company()
  for (const name of ['Cairo', 'Giza']) await here.owner.post('modules/common/resources/branches', { name })
  await here.owner.post('modules/common/resources/named-records', { group: 'customer-class', name: 'Gold' })
  const asked: string[] = []
  const page = await open('pickers', here, { expected: /404/ })
  // Addresses are cut after `resources/`, so that they begin with the name of the resource.
  page.on('request', request => asked.push(request.url().replace(/.*resources\//, '')))

  await openPicker(page, 'branch')
  // The chosen branch stands first, and the others follow with the one created last at the top.
  // One step down therefore leads to Giza.
  await expect
    .poll(() => page.locator('.n-base-select-option').allInnerTexts())
    .toEqual(['Closed branch', 'Giza', 'Cairo', 'Main Branch'])
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await expect.poll(async () => (await shown(page)).branch.name).toBe('Giza')
  await openPicker(page, 'later')
  await page.locator('.n-base-select-option:visible', { hasText: 'Cairo' }).click()
  // The second picker shows the list that the first has loaded, without asking for it again.
  expect(asked.filter(url => url.startsWith('branches'))).toHaveLength(1)

  await openPicker(page, 'class')
  await page.keyboard.type('gol', { delay: 40 })
  await page.locator('.n-base-select-option', { hasText: 'Gold' }).click()
  await expect.poll(async () => (await shown(page)).class?.name).toBe('Gold')
  // Three keys within a short time lead to a single search for `gol`, not to one for each letter.
  // The pattern leaves out requests with an empty search.
  expect(asked.filter(url => /search=./.test(url))).toEqual(['named-records?group=customer-class&search=gol'])

  await openPicker(page, 'class')
  await page.keyboard.type('Bronze')
  await page.locator('.smart-select-add:visible').click()
  await page.getByRole('cell', { name: 'Bronze', exact: true }).waitFor()

  for (const multiple of [false, true]) {
    await openPicker(page, `addable-${multiple}`)
    await page.keyboard.type('Silver')
    await page.locator('.smart-select-add:visible').click()
    await expect.poll(async () => (await shown(page)).added).toBe(multiple ? 2 : 1)
  }
  // Adding hands over the typed text and counts, once for each picker, but leaves what is chosen
  // as it was: no single tag, and VIP alone among the many.
  expect(await shown(page)).toMatchObject({ tag: null, tags: [{ id: 1, name: 'VIP' }], typed: 'Silver' })

  await page.locator('[data-test=phone] input[type=tel]').pressSequentially('01001234567')
  // The leading 0 gives way to the country's code: `01001234567` becomes `+201001234567`.
  await expect.poll(async () => (await shown(page)).phone).toEqual({ value: '+201001234567', country: 'EG' })
})

test('a described form is filled in by keyboard, also without its currencies', async () => {
  const page = await open('forms', await company(), { expected: /500|does not read the fields/ })
  // Has to be in place before the form opens, because a request that is already under way would
  // not be caught. The form must still work and keep `EGP` as its currency.
  await page.route('**/currencies*', route => route.fulfill({ status: 500, json: {} }))
  await page.getByRole('button', { name: 'Add New' }).click()
  const dialog = page.getByRole('dialog', { name: 'Create' })
  // Keys go to whatever has the focus, which moves a moment after the key before. Each step
  // therefore waits until it has arrived.
  const focused = (selector: string) => dialog.locator(`${selector}:focus`).waitFor()
  const { keyboard } = page

  await dialog.getByText('Ships to other countries').click()
  await dialog.getByLabel('Founded').press('ArrowDown')
  await focused('[role=gridcell]')
  await keyboard.press('Escape')
  await focused('.app-datepicker input')
  await keyboard.type('4/5/2020')
  await keyboard.press('Enter')
  // The day comes first: `4/5/2020` is the fourth of May. One step to the right in the calendar
  // makes it the fifth, hence the `2020-05-05` at the end; read the other way round, it would be
  // the sixth of April.
  await expect.poll(() => dialog.getByLabel('Founded').inputValue()).toBe('04/05/2020')
  // If the closing calendar were still there, the next wait for a focused day could be met by the
  // old one.
  await page.locator('.dp--menu').waitFor({ state: 'detached' })
  await dialog.getByLabel('Founded').press('ArrowDown')
  await focused('[role=gridcell]')
  await keyboard.press('ArrowRight')
  await keyboard.press('Enter')

  await dialog.getByRole('button', { name: 'Add', exact: true }).click()
  await focused('[name=name]')
  await keyboard.type('Nile Vans')
  // Enter must complete the inner form for the van, while the outer form stays open behind it.
  await keyboard.press('Enter')
  await page.getByRole('cell', { name: 'Nile Vans' }).waitFor()
  expect(await shown(page)).toMatchObject({
    abroad: true,
    currency: 'EGP',
    founded: expect.stringContaining('2020-05-05'),
    vans: null,
  })
})

test('a file is picked in the global dialog, and read-only attachments only show it', async () => {
  const here = await company()
  const upload = new FormData()
  upload.set('file', new File(['%PDF-1.4'], 'قائمة الأسعار.pdf'))
  await here.owner.post('modules/common/fm/entries', upload)
  const page = await open('files', here)
  await page.locator('[data-test=pick]').getByRole('button', { name: 'Select File' }).click()
  await page.locator('.entry-card', { hasText: 'قائمة الأسعار.pdf' }).click()
  await page.getByRole('button', { name: 'Insert (1)' }).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  const shownOnly = page.locator('[data-test=readonly] li', { hasText: 'قائمة الأسعار.pdf' })
  // `count` does not wait, so without this line a list that is still empty would pass the check
  // for a missing delete button.
  await shownOnly.waitFor()
  expect(await shownOnly.getByRole('button', { name: /Delete/ }).count()).toBe(0)
})

test('the text editor keeps stored markup whole, runs none of it, and stores pictures as files', async () => {
  const tag =
    '<span class="ptv tmce-ac-tag mceNonEditable" data-path="client_name" data-options="e30=" readonly="">Client</span>'
  // Everything in here has to come back character by character, including the empty cell, the
  // inline style and the attributes of the tag. An editor that tidies up markup would change some
  // of it.
  const rest = `<div class="letter" style="color: red;">Dear <b>${tag}</b></div><table class="x" border="1"><tbody><tr><td></td></tr></tbody></table>`
  // If the handler ever ran, the title of the page would become `run`, which the last line of the
  // test rules out.
  const workbench = `<p>A</p>${rest}<p><img src="/favicon.jpg" onload="document.title = 'run'"></p>`
  const page = await open('files', await company(), { kept: { workbench }, expected: plantedHandler })
  // Returns the polling expectation itself, so each comparison is tried again until the editor has
  // passed its text on.
  const text = () => expect.poll(() => page.locator('[data-test=text]').innerText())
  const editor = page.locator('[data-test=editor]')
  await editor.getByText('A', { exact: true }).click()
  await page.keyboard.press('End')
  await page.keyboard.type('B')
  // Two things differ from the stored text: the typed B, and the handler that is gone from the
  // image.
  await text().toBe(`<p>AB</p>${rest}<p><img src="/favicon.jpg"></p>`)

  const chooser = page.waitForEvent('filechooser')
  await editor.getByRole('button', { name: 'Insert image' }).click()
  await (await chooser).setFiles('client/public/favicon.jpg')
  // The picture lands at the caret behind `AB`, and its address leads to a stored file instead of
  // containing the data itself.
  await text().toMatch(/^<p>AB<img src="\/tenancy\/central\/files\/[^"]+\/favicon.jpg" alt=""><\/p>/)

  await editor.getByRole('button', { name: 'Change mode' }).click()
  await editor.locator('.jodit-source textarea').fill('<p dir="rtl">نص</p>')
  await text().toBe('<p dir="rtl">نص</p>')
  expect(await page.title()).toBe('Workbench')
})

test('the text editor takes what is pasted as the text that it is, and is empty when emptied', async () => {
  const page = await open('files', await company())
  const text = () => expect.poll(() => page.locator('[data-test=text]').innerText())
  const editor = page.locator('[data-test=editor] [contenteditable=true]')
  await editor.click()
  // The clipboard offers the same copy in three forms: plain text, markup and a picture. Just the
  // plain text may arrive, with its angle brackets escaped and its line break turned into `<br>`.
  // The event is made by hand because this fixes exactly which forms are offered.
  await editor.evaluate(target => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', 'Mona <mona@example.com>\r\n<b>')
    clipboardData.setData('text/html', '<h1>Mona</h1>')
    clipboardData.items.add(new File(['x'], 'image.png', { type: 'image/png' }))
    target.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  })
  await text().toBe('<p>Mona &lt;mona@example.com&gt;<br>&lt;b&gt;</p>')
  await page.keyboard.press('ControlOrMeta+A')
  await page.keyboard.press('Backspace')
  // An editor often leaves an empty paragraph behind, which would count as content when the text
  // is stored.
  await text().toBe('')
})

test('an appointment is picked among the free half hours that a member offers', async () => {
  const here = await company()
  const worker = await here.member()
  const day = new Date()
  // Tomorrow, so that none of the times has passed already, whatever the hour at which the test
  // runs.
  day.setDate(day.getDate() + 1)
  // `setHours` changes `day` itself, but only its time, so the date stays right for later uses.
  // The new `Date` keeps each result apart from the next call.
  const at = (hours: number, minutes = 0) => new Date(day.setHours(hours, minutes, 0, 0))
  const range = { week_day: at(9).getDay(), start: at(9), end: at(11, 30) }
  await worker.post('modules/team/members/settings/appointment-availabilities', { availabilities: [range] })
  await inRequest(here, context => bookAppointment(context, worker.id, at(9)))

  const page = await open('appointments', here, { kept: { workbench: String(worker.id) } })
  await page.getByTitle('Available Times').click()
  // The calendar opens at the current month. If tomorrow is the first, it lies in the next one.
  if (day.getDate() === 1) await page.getByLabel('Next month').click()
  await page.locator(`[data-test-id^="dp-${dayjs(day).format('YYYY-MM-DD')}"]`).click()
  const slot = (time: string) => page.getByRole('button', { name: time })
  await slot('09:00 AM').waitFor()
  // Nine o'clock is booked: its button is shown, as the wait above proves, but it cannot be
  // pressed and is missing here.
  const free = page.locator('.slots button:enabled')
  await expect.poll(() => free.allInnerTexts()).toEqual(['09:30 AM', '10:00 AM', '11:00 AM'])

  // Somebody else books the time first.
  await inRequest(here, context => bookAppointment(context, worker.id, at(10)))
  // The page still offers ten o'clock, as it loaded the times before the second booking. Choosing
  // it must fail, take it off the list and leave the dialog open for another choice.
  await slot('10:00 AM').click()
  await expect.poll(() => free.allInnerTexts()).toEqual(['09:30 AM', '11:00 AM'])
  await slot('11:00 AM').click()
  await expect.poll(() => shown(page)).toBe(at(11).toISOString())
  await page.getByRole('dialog').waitFor({ state: 'detached' })
})

const moveTo = (page: Page, latitude: number, longitude: number) =>
  page.context().setGeolocation({ latitude, longitude })
const letLocate = (page: Page) => page.context().grantPermissions(['geolocation'])

test('a member who lets his phone tell where he is walks over the map of his manager', async () => {
  const here = await company()
  const mona = await here.member()
  const setting = (key: string, value: unknown) => here.owner.post('modules/settings', { group: 'shared', key, value })
  await setting('enable_location_tracking', '1')
  await setting('location_tracking_hours', [{ hours: 0 }, { hours: 23 }])

  // When the position changes, the browser has none for a moment and reports an error.
  const phone = await open('tracker', here, { as: mona, expected: /BG LOCATION ERROR/ })
  await phone.getByText('Your location is required').waitFor()
  await phone.clock.install()
  // The permission comes before the click on Allow, since the page can only get a position once
  // the browser lets it.
  await letLocate(phone)
  await moveTo(phone, 30.1, 31.25)
  await phone.getByRole('button', { name: 'Allow' }).click()
  await phone.getByText('Your location is required').waitFor({ state: 'detached' })

  const map = await open('maps', here)
  // A click goes to the middle of the canvas, which is what `isInMiddle` relies on.
  const canvas = map.locator('.map-canvas canvas').first()
  const box = map.getByText(`#${mona.id} Mona Adel`)
  /** Whether the member is in the middle of the map: a click there opens his box, and a second click closes it. */
  const isInMiddle = async () => {
    await canvas.click()
    const found = await box.isVisible()
    if (found) await canvas.click()
    return found
  }
  const goToMona = () => map.getByRole('button', { name: 'Mona Adel' }).click()
  // The phone's clock is controlled by the test, so five seconds pass at once and the position is
  // sent. The map's page keeps real time, and its result is polled.
  await phone.clock.runFor(5000)
  await goToMona()
  await expect.poll(isInMiddle).toBe(true)
  await moveTo(phone, 30.3, 31.4)
  // This pause is real time, which the browser needs to deliver the new position before the
  // phone's clock moves on.
  await phone.waitForTimeout(200)
  await phone.clock.runFor(5000)
  // The map stays where it was while the member moves on, so he is no longer in the middle until
  // the button centres the map on him again.
  await expect.poll(isInMiddle).toBe(false)
  await goToMona()
  await expect.poll(isInMiddle).toBe(true)

  await phone.getByRole('button', { name: 'Leave' }).click()
  const history = `modules/crm/member-location-records?member_id=${mona.id}`
  const places = async () => (await here.owner.get(history)).body.data.map(({ coords }: any) => coords)
  // The latest place comes first, and each of the two is recorded once.
  await expect.poll(places).toEqual([
    { lat: 30.3, lon: 31.4 },
    { lat: 30.1, lon: 31.25 },
  ])
})

test("a record's details go to a customer by a link, or through the member's channel once that is connected", async () => {
  const { here, customer } = await salesTeam()
  await customer('Lotus')
  const page = await open('whatsapp', here)
  const text = 'Hello\nName: Tea & cake\nActive: Yes\n'
  // Without a channel, `Send` is a plain link. The text is encoded, since the `&` in `Tea & cake`
  // would otherwise end the parameter.
  expect(await page.getByRole('link', { name: 'Send' }).getAttribute('href')).toBe(
    `https://wa.me/201150000001?text=${encodeURIComponent(text)}`,
  )

  await here.owner.post('modules/team/members/whatsapp-channel/init')
  // No real phone can connect here, so the channel gets the state it needs directly in the
  // database, before the page loads it again.
  await inRequest(here, ({ db }) => db.execute(sql`update member_whatsapp_channels set code_shown_at = '2020-01-01'`))
  await page.reload()
  await page.getByRole('button', { name: 'Send' }).click()
  // The message lies in the outbox without its final line break. The comparison also fails if
  // there is more than one entry.
  await expect
    .poll(() => inRequest(here, ({ db }) => db.select().from(outbox)))
    .toMatchObject([{ channel: 'whatsapp', to: '201150000001', body: text.trim() }])
})

test('cards move within a board and across it, by mouse, by finger and by keyboard', async () => {
  const page = await openPage({ known: false })
  // Playwright's own touchscreen can only tap, so the finger's way is sent through the browser's
  // debugging protocol.
  const touch = await page.context().newCDPSession(page)
  await page.goto(`${bench.address}/#board`)
  const handle = (name: string) => page.getByRole('button', { name: `Move: ${name}`, exact: true })
  const group = (name: string) => page.getByRole('region', { name }).locator('.drag-list')
  // Compares the whole list of moves, so a move reported twice fails as well.
  const moves = (...expected: string[]) => expect.poll(() => shown(page)).toEqual(expected)

  await handle('a1').hover()
  await page.mouse.down()
  // Ends near the upper edge of the second card, so `a1` goes in before it, at position 1 counted
  // from 0. The second point makes the pointer move once more over its target.
  for (const y of [12, 6])
    await group('Doing')
      .locator('.entry')
      .nth(1)
      .hover({ position: { x: 60, y } })
  await page.mouse.up()
  await moves('a1 Doing 1')

  await handle('a2').focus()
  for (const key of ['ArrowDown', 'ArrowRight', 'ArrowRight']) {
    await page.keyboard.press(key)
    // A card that changes its column may be drawn anew and lose the focus, and the next arrow key
    // would then miss it.
    await expect.poll(() => handle('a2').evaluate(element => element === document.activeElement)).toBe(true)
  }
  // `a2` can go down to position 1 because `a1` has left the column. The column Done is empty, so
  // there it gets position 0.
  await moves('a1 Doing 1', 'a2 To Do 1', 'a2 Doing 1', 'a2 Done 0')
  // The notice counts from 1, unlike the moves. It only has to be in the document, not visible.
  await page.locator('#notices').getByText('Done: Position 1 of 1').waitFor({ state: 'attached' })
  await handle('Done').press('ArrowLeft')
  expect((await shown(page)).at(-1)).toBe('Done 1')

  await touch.send('Emulation.setTouchEmulationEnabled', { enabled: true })
  // The page starts again with touch turned on, and with an empty list of moves.
  await page.reload()
  const [from, to] = [(await handle('a1').boundingBox())!, (await group('Done').boundingBox())!]
  const at = (type: 'touchStart' | 'touchMove', x: number, y: number) =>
    touch.send('Input.dispatchTouchEvent', { type, touchPoints: [{ x, y }] })
  await at('touchStart', from.x + 9, from.y + 9)
  for (const y of [30, 40, 50]) await at('touchMove', to.x + 60, to.y + y)
  // The finger rests before it is lifted.
  await page.waitForTimeout(150)
  await touch.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await moves('a1 Done 0')
})

test('days are selected in a calendar, and its entries moved to others; what cannot be saved goes back', async () => {
  const page = await openPage({ known: false })
  await page.goto(`${bench.address}/#calendar`)
  const day = (date: number) => page.locator(`[data-date="2026-03-${date}"]`)
  const stay = (id: number) => page.locator('.stay', { hasText: `Stay ${id}` })
  const told = (text: string) => expect.poll(async () => (await shown(page)).at(-1)).toBe(text)
  // `hover` goes to the middle of an element, so a stay is gripped by its middle day.
  const drag = async (from: Locator, to: Locator) => {
    await from.hover()
    await page.mouse.down()
    await to.hover()
    await page.mouse.up()
  }
  await drag(day(24), day(26))
  await told('select 2026-03-24 2026-03-26')
  await day(12).getByRole('link').press('Enter')
  await told('select 2026-03-12 2026-03-12')

  // The stay lasts three days and is dragged by the middle one.
  await drag(stay(1), day(11))
  // Gripped by its middle day and dropped on the 11th, the stay runs from the 10th to the 12th.
  await told('move 1 2026-03-10 2026-03-12')
  await drag(stay(2), day(20))
  await told('move 2 2026-03-20 2026-03-20')
  // The move to the 20th cannot be saved, so the stay returns to the left of the 18th. Opening it
  // confirms that its date is the 17th again.
  await expect.poll(async () => (await stay(2).boundingBox())!.x < (await day(18).boundingBox())!.x).toBe(true)
  await page.getByRole('button', { name: 'Stay 2' }).press('Enter')
  await told('open 2 2026-03-17 2026-03-17')
})

test('a strip of cards loads as it is scrolled, and every half minute takes in what has changed', async () => {
  const page = await openPage({ known: false })
  // An order that is no longer pending was updated a minute later, which is how the strip can tell
  // a change from a repetition.
  const order = (id: number, status = 'pending') => ({
    id,
    status,
    created_at: '2026-01-01T10:00:00Z',
    updated_at: `2026-01-01T10:0${status === 'pending' ? 0 : 1}:00Z`,
  })
  const asked: string[] = []
  await page.route('**/strip/*', route => {
    const { pathname, searchParams } = new URL(route.request().url())
    // Without a `page` the number is 0, so a request for changes is noted as `changes 0`. Page 1
    // holds the orders 1 to 6, and page 2 the orders 7 to 12.
    const number = Number(searchParams.get('page'))
    asked.push(`${searchParams.get('tab') ?? 'changes'} ${number}`)
    const data = [1, 2, 3, 4, 5, 6].map(place => order(number * 6 + place - 6))
    const changes = [order(1), order(2, 'finished'), order(99)]
    return route.fulfill({
      json: pathname.endsWith('changes') ? changes : { data, current_page: number, last_page: 2 },
    })
  })
  // Must come before the page loads, so that the strip's timers already run on this clock.
  await page.clock.install()
  await page.goto(`${bench.address}/#strip`)
  const cards = page.getByRole('listitem')
  await expect.poll(() => cards.count()).toBe(6)
  await page.clock.runFor(30_000)
  // Six orders and the new one, 99. Scrolling to the end then adds the six of page 2, which makes
  // 13.
  await expect.poll(() => cards.count()).toBe(7)
  await cards.nth(1).getByText('finished').waitFor()
  // The answer contains the first order again, but it has not changed.
  expect(await shown(page)).toEqual([2])
  await cards.last().scrollIntoViewIfNeeded()
  await expect.poll(() => cards.count()).toBe(13)

  await page.getByRole('button', { name: 'Unfinished' }).click()
  await expect.poll(() => cards.count()).toBe(6)
  await page.getByRole('button', { name: 'Finish 2' }).click()
  await page.clock.runFor(30_500)
  // The order has left the list, and later answers do not bring it back.
  await expect.poll(() => cards.count()).toBe(6)
  // Each list and each round of changes is asked for once, and the second page only after
  // scrolling.
  expect(asked).toEqual(['all 1', 'changes 0', 'all 2', 'open 1', 'changes 0'])
})
