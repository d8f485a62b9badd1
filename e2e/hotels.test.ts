import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { choose, load, openPage, owner, prepare } from './browser'

const press = (within: Pick<Page, 'getByRole'>, name: string) =>
  within
    .getByRole('button', { name: new RegExp(`^\\W*${name}$`) })
    .last()
    .click()
const fromRow = async (page: Page, row: Locator, entry: number) => {
  await row.locator('button').last().click()
  await page.locator('.n-dropdown-option-body:visible').nth(entry).dispatchEvent('click')
}
const day = (number: number) => {
  const now = new Date()
  return `${now.getFullYear()}-${String(now.getMonth() + 1).padStart(2, '0')}-${String(number).padStart(2, '0')}`
}
/** From one day of a calendar to another. */
const drag = async (page: Page, from: Locator, to: Locator) => {
  const [start, end] = [await from.boundingBox(), await to.boundingBox()]
  await page.mouse.move(start!.x + 30, start!.y + start!.height - 8)
  await page.mouse.down()
  await page.mouse.move(end!.x + 30, end!.y + end!.height - 8, { steps: 10 })
  await page.mouse.up()
}

const addRoom = async (name: string) => {
  const [{ id: hotel_id }] = (await prepare('modules/hms/hotels?name=Coral')).data
  const room = { name, category: 'deluxe', type: ['double'], adults_number: 2, base_price: 100 }
  return (await prepare(`modules/hms/hotels/${hotel_id}/rooms`, room)).data as { id: number; hotel_id: number }
}

test('a package gets the last room, is sold and paid, and its stay stands on the calendar of the hotel', async () => {
  const room = await addRoom('Captain cabin')
  const page = await openPage({ as: owner() })
  await load(page, '/hms/reservations')
  await press(page, 'Add New')
  const form = page.getByRole('dialog', { name: /Reservation/ }).first()
  await choose(page, form.getByLabel('Customer').first(), 'Cairo Diving Club')
  await form.getByText('Hotel Reservation', { exact: true }).click()

  await press(form, 'Find a Room')
  const search = page.getByRole('dialog', { name: 'Find a Room' })
  const found = search.getByRole('row', { name: /Captain cabin/ })
  const searchToday = async () => {
    await search.locator('input').first().click()
    const days = page.locator('.dp--menu')
    await days.locator('.dp--today').click()
    await days.locator('.dp--next, [aria-label*="Next month"]').first().click()
    await days.getByText('2', { exact: true }).first().click()
    await press(days, 'Select')
    await press(search, 'Filter')
  }
  await searchToday()
  await press(found, 'Book Now')
  await press(page.getByRole('dialog', { name: 'Room Reservation' }), 'Save and Close')
  await press(search, 'Filter')
  await search.getByRole('row', { name: /Garden/ }).waitFor()
  expect(await found.count()).toBe(0)
  await search.getByRole('button', { name: /close/i }).first().click()

  await form.getByText('Transportation Reservation', { exact: true }).click()
  await press(form, 'Save')
  await press(form, 'Create Sales Order')
  const order = page.getByRole('dialog', { name: /Sales Order/ })
  await press(order, 'Save and Close')
  await form.getByRole('button', { name: 'View Sales Order' }).waitFor()

  const [sold] = (await prepare('modules/hms/reports/reservations')).data
  expect(sold).toMatchObject({ client_name: 'Cairo Diving Club', rooms_no: 1, due_amount: 0 })
  expect(sold.paid_amount).toBeGreaterThan(0)

  const [stay] = (await prepare(`modules/hms/hotels/${room.hotel_id}/room-reservations?room_id=${room.id}`)).data
  await load(page, '/hms/hotels')
  await fromRow(page, page.getByRole('row', { name: /Coral Bay/ }), 1)
  await page.getByText(`[Double] Reservation #${stay.id}`).first().waitFor()
})

test('in Arabic, a rate for the days from the 3rd to the 5th is of these days', async () => {
  const room = await addRoom('Arabic rates')
  const page = await openPage({ as: owner(), locale: 'ar' })
  await load(page, '/hms/hotels')
  await fromRow(page, page.getByRole('row', { name: /Coral Bay/ }), 0)
  await fromRow(page, page.getByRole('row', { name: /Arabic rates/ }), 0)
  await page.getByRole('dialog').last().getByText('أسعار الغرف', { exact: true }).click()
  const calendar = page.locator('.app-calendar')
  const at = (number: number) => calendar.locator(`[data-date="${day(number)}"]`).first()
  await at(5).waitFor()
  await drag(page, at(3), at(5))
  await press(page.getByRole('dialog', { name: 'إنشاء سعر غرفة' }), 'حفظ وإغلاق')
  await calendar
    .getByText(/سعر الغرفة/)
    .first()
    .waitFor()
  const [rate] = (await prepare(`modules/hms/hotels/${room.hotel_id}/room-rates?room_id=${room.id}`)).data
  expect([rate.starts_at, rate.ends_at]).toEqual([day(3), day(5)])
})
