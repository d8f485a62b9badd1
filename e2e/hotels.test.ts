/*
 * Hotels, rooms, rates and package reservations are driven through the forms and calendars, while
 * prepare talks to the server directly to set up data and to read what was stored. Dates are
 * counted from the current month by day, so that the tests hold whenever they run. Stays booked
 * through bookRoom last from the 5th to the 8th of the next month, and the expected prices and the
 * moved dates depend on that.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { choose, dismissNotices, load, openPage, owner, prepare } from './browser'

/**
 * Allows an icon's glyph before the name but nothing after it, so 'Save' finds neither 'Save and
 * Close' nor 'Save and Return'.
 */
const press = (within: Pick<Page, 'getByRole'>, name: string) =>
  within
    .getByRole('button', { name: new RegExp(`^\\W*${name}$`) })
    .last()
    .click()
/**
 * Chooses the entry by its position, counted from 0, and not by its text, so it serves the Arabic
 * pages as well. A new entry in such a menu shifts the numbers given by the callers.
 */
const fromRow = async (page: Page, row: Locator, entry: number) => {
  await row.locator('button').last().click()
  await page.locator('.n-dropdown-option-body:visible').nth(entry).dispatchEvent('click')
}
/** A day of this month or of a later one. */
const day = (number: number, months = 0) => {
  // Year and month are taken from the local clock but put together as UTC, so that toISOString
  // can't slip to the day before. A month past December rolls over: in December, day(5, 1) asks
  // for month 12 and gets the 5th of January.
  const now = new Date()
  return new Date(Date.UTC(now.getFullYear(), now.getMonth() + months, number)).toISOString().slice(0, 10)
}
const nextMonth = (calendar: Locator) => calendar.getByRole('button', { name: /next/i }).first().click()
/** Drags from one day of a calendar to another, as soon as nothing covers them. */
const drag = async (page: Page, from: Locator, to: Locator) => {
  await page.locator('.loader-view').first().waitFor({ state: 'detached' })
  await dismissNotices(page)
  // Both places are measured after the notices are gone and before the mouse moves. They are
  // coordinates of the window, so both days have to be on the screen at once.
  const [start, end] = [await from.boundingBox(), await to.boundingBox()]
  await page.mouse.move(start!.x + 30, start!.y + start!.height - 8)
  await page.mouse.down()
  // Moving in ten steps gives the calendar the movements in between, by which it can tell a drag
  // from a click.
  await page.mouse.move(end!.x + 30, end!.y + end!.height - 8, { steps: 10 })
  await page.mouse.up()
}

const addRoom = async (name: string) => {
  // Called without a body, prepare reads; with one, it writes. The room goes to the first hotel
  // whose name matches.
  const [{ id: hotel_id }] = (await prepare('modules/hms/hotels?name=Coral')).data
  const room = { name, category: 'deluxe', type: ['double'], adults_number: 2, base_price: 100 }
  return (await prepare(`modules/hms/hotels/${hotel_id}/rooms`, room)).data as { id: number; hotel_id: number }
}

/** Books a room from the 5th to the 8th of the next month. */
const bookRoom = async (page: Page, form: Locator, room: RegExp) => {
  await press(form, 'Find a Room')
  const search = page.getByRole('dialog', { name: 'Find a Room' })
  await search.locator('input').first().click()
  const days = page.locator('.dp--menu')
  await days.locator('.dp--next, [aria-label*="Next month"]').first().click()
  // The exact match keeps '5' from finding 15 or 25. Two clicks mark the range, which makes three
  // nights.
  for (const date of ['5', '8']) await days.getByText(date, { exact: true }).first().click()
  await press(days, 'Select')
  await press(search, 'Filter')
  await press(search.getByRole('row', { name: room }), 'Book Now')
  await press(page.getByRole('dialog', { name: 'Room Reservation' }), 'Save and Close')
  // Searching the same days again must no longer offer the room, which proves that the booking has
  // reached the server.
  await press(search, 'Filter')
  await search.getByRole('row', { name: room }).waitFor({ state: 'detached' })
  await search.getByRole('button', { name: /close/i }).first().click()
}

test('a new hotel gets a room and its rate; a package with transport and a trip is sold and paid, and its stay is moved', async () => {
  const page = await openPage({ as: owner() })
  await load(page, '/hms/hotels/form')
  const hotel = page.locator('.record-form')
  await hotel.getByLabel('Hotel Name').fill('Pharaoh Palace')
  await hotel.locator('[name=address]').fill('Corniche 1')
  await choose(page, hotel.getByLabel('City'), 'Giza')
  await hotel.getByPlaceholder('Contact Name').fill('Hany Mounir')
  await hotel.getByPlaceholder('Contact Phone').fill('01001112233')
  await press(hotel, 'Save and Return')
  const row = page.getByRole('row', { name: /Pharaoh Palace/ })

  await row.getByRole('button', { name: 'Hotel Rooms' }).click()
  await press(page.getByRole('dialog', { name: /Hotel Rooms/ }), 'Add New')
  // The title may begin with either word, so the locator holds before and after the room is saved.
  // The end of the pattern keeps 'Create Room Rate', which opens over it, from matching.
  const room = page.getByRole('dialog', { name: /(Create|Edit) Room$/ })
  await room.getByLabel('Room Name').fill('Captain cabin')
  await choose(page, room.getByLabel('Category'), 'Budget', { typed: false })
  await press(room, 'Save')
  await room.getByText('Room Rates', { exact: true }).click()
  const calendar = page.locator('.app-calendar')
  const at = (number: number) => calendar.locator(`[data-date="${day(number, 1)}"]`).first()
  await nextMonth(calendar)
  // The rate has to cover the stay from the 5th to the 8th as well as the days to which it is
  // moved later, the 12th to the 15th.
  await drag(page, at(3), at(20))
  const rate = page.getByRole('dialog', { name: 'Create Room Rate' })
  await rate.getByLabel('Base Wholesale Price').fill('150')
  await press(rate, 'Save and Close')
  await calendar.getByText('[Single] Room Rate').first().waitFor()

  await load(page, '/hms/reservations')
  await press(page, 'Add New')
  const form = page.getByRole('dialog', { name: /(Create|Edit) Reservation/ })
  await choose(page, form.getByLabel('Customer').first(), 'Cairo Diving Club')
  await form.getByText('Hotel Reservation', { exact: true }).click()
  // Three nights at 150 are the 450 expected in the row, so the search has used the new rate and
  // not just found the room.
  await bookRoom(page, form, /Captain cabin.*450/)

  await form.getByText('Transportation Reservation', { exact: true }).click()
  await form.getByLabel('Price', { exact: true }).last().fill('120')
  await form.getByText('Domestic Trip Reservation', { exact: true }).click()
  await press(form, 'Add Trip')
  await form.getByLabel('Trip Name').fill('Nile cruise')
  await form.getByLabel('Trip Price').fill('75')
  await press(form, 'Save')
  await press(form, 'Create Sales Order')
  await press(page.getByRole('dialog', { name: /Sales Order/ }), 'Save and Close')
  await form.getByRole('button', { name: 'View Sales Order' }).waitFor()
  const [sold] = (await prepare('modules/hms/reports/reservations')).data
  // 450 for the room, 120 for the transport and 75 for the trip make 645.
  expect(sold).toMatchObject({ client_name: 'Cairo Diving Club', payment_total: 645, paid_amount: 645, due_amount: 0 })

  await load(page, '/hms/hotels')
  await row.getByRole('button', { name: 'Room Reservations' }).click()
  await nextMonth(calendar)
  // The stay is gripped near its left edge, on its first day, so that dropping it on the 12th
  // moves it by exactly seven days.
  await drag(page, calendar.getByText('[Single] Reservation').first(), at(12))
  const [{ id }] = (await prepare('modules/hms/hotels?name=Pharaoh')).data
  const stays = async () => (await prepare(`modules/hms/hotels/${id}/room-reservations`)).data
  // The calendar saves after the mouse has been released, so the server is asked until it knows
  // the new day. The end must have moved along from the 8th to the 15th, with the price unchanged.
  await expect.poll(async () => (await stays())[0].starts_at).toBe(day(12, 1))
  expect(await stays()).toMatchObject([{ ends_at: day(15, 1), price: 450 }])
})

test('a package whose room was given away while its hotel was switched off gets another one', async () => {
  const [gone, free] = [await addRoom('Gone room'), await addRoom('Free room')]
  const stay = { room_id: gone.id, starts_at: day(5, 1), ends_at: day(8, 1), room_type: 'double' }
  const book = async () => (await prepare(`modules/hms/hotels/${gone.hotel_id}/room-reservations`, stay)).data.id
  const [{ id: customer_id }] = (await prepare('modules/common/resources/customers')).data
  // The package holds the first booking while its hotel part is switched off. The same stay is
  // then booked once more outside of it, so the order of these calls is what makes the room taken.
  const sold = { customer_id, is_hotel_reservation: false, room_reservation_ids: [await book()] }
  const { id } = (await prepare('modules/hms/reservations', sold)).data
  await book()

  const page = await openPage({ as: owner(), expected: /409/ })
  await load(page, '/hms/reservations')
  // The row begins with the number of the package; the space after it keeps 1 from matching 12.
  await fromRow(page, page.getByRole('row', { name: new RegExp(`^${id} `) }), 0)
  const form = page.getByRole('dialog', { name: /(Create|Edit) Reservation/ })
  await form.getByText('Hotel Reservation', { exact: true }).click()
  await bookRoom(page, form, /Free room/)
  await fromRow(page, form.getByRole('row', { name: /Gone room/ }), 1)
  // Whoever saves before the form has read the package again is asked first.
  const renewed = page.waitForResponse(answer => answer.url().endsWith(`hms/reservations/${id}`))
  await page.getByRole('button', { name: 'OK' }).click()
  // Waits for the whole body, not only for the status, since the form can't have the renewed
  // package before that.
  await (await renewed).finished()
  await press(form, 'Update')
  const rooms = async () => (await prepare(`modules/hms/reservations/${id}`)).data.room_reservations
  // The list must hold exactly one entry, so this also shows that the room given away has left the
  // package.
  await expect.poll(rooms).toMatchObject([{ room_id: free.id }])
})

test('in Arabic, a rate for the days from the 3rd to the 5th is of these days', async () => {
  const room = await addRoom('Arabic rates')
  const page = await openPage({ as: owner(), locale: 'ar' })
  await load(page, '/hms/hotels')
  // This is the hotel that addRoom finds by 'Coral'. Its name is data and stays the same in
  // Arabic, unlike the texts of the menu.
  await fromRow(page, page.getByRole('row', { name: /Coral Bay/ }), 0)
  await fromRow(page, page.getByRole('row', { name: /Arabic rates/ }), 0)
  await page.getByRole('dialog').last().getByText('أسعار الغرف', { exact: true }).click()
  const calendar = page.locator('.app-calendar')
  const at = (number: number) => calendar.locator(`[data-date="${day(number)}"]`).first()
  await at(5).waitFor()
  await drag(page, at(3), at(5))
  const form = page.getByRole('dialog', { name: 'إنشاء سعر غرفة' })
  await form.getByLabel('سعر الجملة الأساسي').fill('900')
  await press(form, 'حفظ وإغلاق')
  await calendar
    .getByText(/سعر الغرفة/)
    .first()
    .waitFor()
  // Asks for the rates of this room alone. Both days have to come back as they were dragged, which
  // fails if the last day is treated as excluded or if a time zone shifts either of them.
  const [rate] = (await prepare(`modules/hms/hotels/${room.hotel_id}/room-rates?room_id=${room.id}`)).data
  expect([rate.starts_at, rate.ends_at]).toEqual([day(3), day(5)])
})
