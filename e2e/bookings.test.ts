import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { choose, fromMenu, load, openPage, owner, prepare } from './browser'

const layla = () => ({ ...owner(), email: 'layla@demo.example' })
const button = (within: Pick<Page, 'getByRole'>, name: string | RegExp) => within.getByRole('button', { name })
const path = 'modules/pbs'

type Point = [x: number, y: number]
/** Waits until the box rests, because what has just been saved can still move the page. */
const pointIn = async (box: Locator, [across, down]: Point = [0.5, 0.5]): Promise<Point> => {
  const place = async () => JSON.stringify(await box.boundingBox())
  await expect
    .poll(async () => {
      const before = await place()
      await box.page().waitForTimeout(300)
      return (await place()) === before
    })
    .toBe(true)
  const { x, y, width, height } = (await box.boundingBox())!
  return [x + width * across, y + height * down]
}

/** Drags with the mouse. It rests at the end, so that nothing goes on moving. */
const drag = async (page: Page, card: Locator, to: Point) => {
  await card.hover()
  await page.mouse.down()
  await page.mouse.move(...to, { steps: 8 })
  await page.waitForTimeout(200)
  await page.mouse.up()
}

/** Drags with a finger. A short hold lifts a card. */
const swipe = async (page: Page, from: Point, to: Point, { hold = 0 } = {}) => {
  const finger = await page.context().newCDPSession(page)
  await finger.send('Emulation.setTouchEmulationEnabled', { enabled: true })
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', points: Point[]) =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints: points.map(([x, y]) => ({ x, y })) })
  await touch('touchStart', [from])
  await page.waitForTimeout(hold)
  for (let step = 1; step <= 8; step++) {
    const way = step / 8
    await touch('touchMove', [[from[0] + (to[0] - from[0]) * way, from[1] + (to[1] - from[1]) * way]])
    await page.waitForTimeout(20)
  }
  await page.waitForTimeout(200)
  await touch('touchEnd', [])
}

test('a host lays out a floor, books a guest by his number, seats and moves him, and checks him out', async () => {
  const phone = '+201001239876'
  const guest = { company_name: 'Hany Mounir', country_code: 'EG', referral: 'Google' }
  const contacts = [{ name: 'Hany', contact_phone: { value: phone, country: 'EG' } }]
  await prepare('modules/common/resources/customers', { ...guest, contacts })
  const page = await openPage({ as: layla() })
  const dialog = page.locator('[role=dialog]:not(.dp--menu)')

  await load(page, '/pbs/properties')
  await button(page, 'Add New').click()
  await dialog.getByLabel('Name').first().fill('Roof Garden')
  await choose(page, dialog.getByLabel('Type'), 'Building', { typed: false })
  await button(dialog, 'Create').click()
  await fromMenu(page, /Roof Garden/, 'Space Management')

  const place = (name: string) => page.getByRole('group', { name, exact: true })
  const add = async (name: string) => {
    await button(page, 'Add Unit').click()
    await dialog.getByLabel('Name').fill(name)
    await button(dialog, 'Create').click()
    await place(name).waitFor()
    await dialog.waitFor({ state: 'hidden' })
  }
  await add('Palm')
  await add('Olive')
  const corner = await pointIn(place('Olive'))
  await place('Olive').press('ArrowRight')
  await place('Olive').press('Shift+ArrowDown')
  // A new table is in the corner. The arrow keys move it, and with Shift they change its size.
  const [x, y] = await pointIn(place('Olive'))
  expect([x - corner[0], y - corner[1]]).toEqual([20, 10])
  await drag(page, place('Olive'), [x + 400, y + 40])
  const moved = await pointIn(place('Olive'))
  await button(page, 'Olive').click()
  await expect.poll(() => dialog.getByLabel('Name').inputValue()).toBe('Olive')
  await dialog.getByLabel('Persons').fill('6')
  await button(dialog, 'Edit').click()
  await dialog.waitFor({ state: 'hidden' })
  expect(await pointIn(place('Olive'))).toEqual(moved)
  // A table that is moved while the layout is being saved has to be saved afterwards.
  const saving = async () => {
    await page.waitForResponse(/entities\/editor/)
    await page.locator('.floor-plan[aria-busy=false]').waitFor()
  }
  await page.route(
    '**/entities/editor',
    async route => {
      await place('Olive').press('ArrowRight')
      await route.continue()
    },
    { times: 1 },
  )
  await Promise.all([saving(), button(page, 'Save Layout').click()])
  await Promise.all([saving(), button(page, 'Save Layout').click()])
  await button(page, 'Save Layout').waitFor({ state: 'hidden' })
  // A table that is taken off the plan leaves no move to save.
  await add('Fern')
  await place('Fern').press('ArrowRight')
  await button(page, 'Save Layout').waitFor()
  await button(page, 'Fern').click()
  await button(dialog, 'Delete').click()
  await button(dialog, 'OK').click()
  await place('Fern').waitFor({ state: 'hidden' })
  await button(page, 'Save Layout').waitFor({ state: 'hidden' })

  const [property] = (await prepare(`${path}/properties?search=Roof`)).data
  await load(page, `/pbs/reservations/management/${property.id}`)
  await button(page, 'Filters').click()
  await button(page, 'Apply').click()
  await button(page, 'Apply').waitFor({ state: 'hidden' })
  await button(page, 'Add New').click()
  await dialog.getByRole('textbox', { name: 'Phone Number' }).fill(phone)
  await button(dialog, 'Find the customer by phone number').click()
  await expect.poll(() => dialog.getByLabel('Reservation Name').inputValue()).toBe('Hany Mounir')
  await dialog.getByLabel('Starts At').click()
  await page.locator('.dp--menu .dp--today').click()
  await button(dialog, 'Create').click()
  await dialog.waitFor({ state: 'hidden' })

  const waiting = page.getByRole('listitem').filter({ hasText: 'Hany Mounir' })
  await drag(page, waiting, await pointIn(place('Palm')))
  await place('Palm').getByText('Hany Mounir').waitFor()
  await drag(page, place('Palm'), await pointIn(place('Olive')))
  await button(dialog, 'Go Back').or(button(dialog, 'Cancel')).first().click()
  expect(await place('Palm').getByText('Hany Mounir').count()).toBe(1)
  await drag(page, place('Palm'), await pointIn(place('Olive')))
  await button(dialog, /OK|Confirm|Yes/).click()
  await place('Olive').getByText('Hany Mounir').waitFor()
  expect(await place('Palm').getByText('Hany Mounir').count()).toBe(0)

  await load(page, '/pbs/reservations')
  const { fulfilled, busy } = (await prepare(`${path}/reports/overview`)).reservationStatistics
  await fromMenu(page, /Hany Mounir/, 'Edit')
  await choose(page, dialog.getByLabel('Status'), 'Checked out', { typed: false })
  await button(dialog, 'Edit').click()
  await page.getByRole('row', { name: /Hany Mounir.*Olive.*Checked out/ }).waitFor()
  await load(page, '/pbs/reports/overview')
  await page
    .getByText(String(fulfilled.total + busy.total + 1), { exact: true })
    .first()
    .waitFor()
})

test('by finger, on a phone and in Arabic, a box comes to the same place and a guest onto it', async () => {
  const { data: property } = await prepare(`${path}/properties`, { name: 'Terrace', type: 'land' })
  const { data: table } = await prepare(`${path}/entities`, { property_id: property.id, name: 'Sun', floor_number: 1 })
  const starts_at = new Date()
  const booking = { name: 'Aziza', contact_phone: '+201001239800', starts_at, ends_at: new Date(Date.now() + 36e5) }
  const { data: reservation } = await prepare(`${path}/reservations`, booking)

  const page = await openPage({ as: layla(), locale: 'ar', width: 390 })
  await load(page, `/pbs/properties/editor/${property.id}`)
  const box = page.getByRole('group', { name: 'Sun' })
  const from = await pointIn(box)
  await swipe(page, from, [from[0] + 60, from[1] + 100])
  const [right, middle] = await pointIn(box, [1, 0.5])
  await swipe(page, [right - 10, middle], [right + 40, middle])
  await button(page, 'حفظ التنسيق').click()
  await button(page, 'حفظ التنسيق').waitFor({ state: 'hidden' })
  const { editor_data } = (await prepare(`${path}/entities/${table.id}`)).data
  expect(
    Object.fromEntries(Object.entries<number>(editor_data).map(([name, size]) => [name, Math.round(size)])),
  ).toEqual({
    x: 60,
    y: 100,
    width: 200,
    height: 80,
  })

  await load(page, `/pbs/reservations/management/${property.id}`)
  const card = page.getByRole('listitem').filter({ hasText: 'Aziza' })
  const moved = page.waitForResponse(/reservations\/\d+\/entity/)
  // When the card is lifted, the list is hidden, and the table is at the same place as in the editor.
  await swipe(page, await pointIn(card, [0.5, 0.3]), [170, 420], { hold: 500 })
  expect((await moved).status()).toBe(200)
  await box.getByText('Aziza').waitFor()
  expect((await prepare(`${path}/reservations/${reservation.id}`)).data.entity.name).toBe('Sun')
})
