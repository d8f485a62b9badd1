/*
 * Plays one shop's day in a real browser: two sales at the counter, their preparation in the
 * kitchen, one delivery, the end of the session, and the order list and report that result. The
 * steps build on each other, because the order numbers that `sell` reads at the counter are what
 * the later pages are searched for. `visit` gives every role a page of its own, while the
 * counter's page stays open, so that its session lasts until the test ends it.
 */
import type { Page } from 'playwright-core'
import { expect, inject, test } from 'vitest'
import { choose, load, openPage, ownSuite, prepare } from './browser'

/** Connects a receipt printer by USB. `window.printed` holds the bytes that were sent to it. */
const withPrinter = (page: Page) =>
  page.addInitScript(`{
    const done = async () => {}
    window.printed = []
    const transferOut = async (_, bytes) => (window.printed.push(...bytes), { status: 'ok' })
    const device = { open: done, selectConfiguration: done, claimInterface: done, transferOut, releaseInterface: done, close: done }
    Object.defineProperty(navigator, 'usb', { value: { requestDevice: async () => device } })
  }`)

test('a sale goes from the counter through the kitchen to the customer, and its receipt to the printer', async () => {
  const at = await ownSuite()
  await prepare('modules/settings', { group: 'printing', key: 'printer_type', value: 'usb' }, at)
  // The printer has to be added before `load`, because an init script only takes effect on
  // navigations that follow it.
  const visit = async (name: string, path: string) => {
    const page = await openPage({ at, as: { email: `${name}@demo.example`, password: inject('ownerPassword') } })
    await withPrinter(page)
    await load(page, path)
    return page
  }
  const counter = await visit('sara', '/pos')
  const press = (name: string | RegExp) => counter.getByRole('button', { name, exact: true }).click()
  // The pause of 60 ms sets this apart from `scan`, which sends a whole code and Enter within one
  // call.
  const type = (keys: string) => counter.keyboard.type(keys, { delay: 60 })
  /** Types faster than any person, even on a busy machine. */
  const scan = (code: string) =>
    counter.evaluate(
      keys => {
        for (const key of keys)
          document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
      },
      [...code, 'Enter'],
    )
  /** Confirms the sale and returns its number. */
  const sell = async () => {
    await press('Confirm')
    // A text with `#12` gives `12`. Without a match the test stops here, not later with an
    // undefined number.
    return /#(\d+)/.exec(await counter.getByText('Order Number').innerText())![1]
  }

  await press('Start Session')
  await choose(counter, counter.getByRole('combobox'), 'Heliopolis Counter', { typed: false })
  await press('Start Session')

  const cart = counter.locator('.cart')
  await counter.locator('.explorer').getByText('Black Tea, 100 Bags').click()
  await scan('6221000100238')
  // `allInnerTexts` does not wait, so the scanned article must be there first. Two quantities of 1
  // then show that neither the click nor the scan counted twice.
  await cart.getByText('Hand Sanitizer 5 L').waitFor()
  expect(await cart.locator('.quantity bdi').allInnerTexts()).toEqual(['1', '1'])
  await press('Discount')
  await press('Percentage')
  await type('10')
  await press('Confirm')
  await cart.getByText('383.25 EGP').waitFor()

  await press('Pay Now')
  await type('450')
  // Of the 450 paid, 13.09 comes back, so 436.91 was due: the cart's 383.25 and 14 percent on top.
  await counter.getByText('13.09 EGP').waitFor()
  const eaten = await sell()
  await press(/Print Order/)
  const printed = () => counter.evaluate<number[]>('window.printed')
  // Printing goes on after the click, so the beginning is compared only once enough bytes have
  // arrived.
  await expect.poll(async () => (await printed()).length).toBeGreaterThan(10_000)
  expect((await printed()).slice(0, 12)).toEqual([27, 64, 10, 13, 10, 13, 29, 118, 48, 0, 68, 0])
  await counter.getByRole('dialog').getByRole('button', { name: 'close' }).click()

  await counter.locator('.explorer').getByText('Black Tea, 100 Bags').click()
  await press('Pay Now')
  await press('Delivery')
  await choose(counter, counter.getByRole('combobox'), 'Tarek', { typed: false })
  await counter.getByRole('dialog').getByRole('button', { name: 'Edit' }).click()
  // Digits that the user types into a field must not change the amount.
  await type('01001234567')
  await counter
    .getByRole('button', { name: /^Delivery/ })
    .last()
    .click()
  await type('200')
  // 200 less 86.28 leaves 113.72 due. Had digits of the phone number reached the amount, this
  // figure would not appear.
  await counter.getByText('86.28 EGP').waitFor()
  const sent = await sell()
  await press('Next')

  const kitchen = await visit('tarek', '/pos/kds')
  const card = (number: string, page = kitchen) =>
    page
      .getByRole('listitem')
      .filter({ hasText: `Order #${number}` })
      .last()
  await kitchen.getByRole('button', { name: 'Unfinished' }).click()
  for (const number of [eaten, sent]) {
    await card(number).getByRole('button', { name: 'Prepare' }).click()
    await card(number).getByRole('button', { name: 'Finished' }).click()
    await card(number).waitFor({ state: 'detached' })
  }

  await counter.getByRole('button', { name: 'Items' }).click()
  await counter.locator('.n-dropdown-option-body:visible', { hasText: 'Orders' }).click()
  // The first order listed must be the delivery, because the driver's page is searched for the
  // card of `sent` next.
  await counter.getByRole('button', { name: 'Open order' }).first().click()
  await choose(counter, counter.getByRole('dialog').getByRole('combobox').first(), 'Handed Over', { typed: false })
  await press('Update')
  await counter.getByText('Saved successfully').first().waitFor()
  const road = await visit('tarek', '/pos/dms')
  await road.getByRole('button', { name: 'Picked Up' }).click()
  await card(sent, road).getByRole('button', { name: 'Delivered' }).click()
  await card(sent, road).waitFor({ state: 'detached' })

  await counter.getByRole('dialog').getByRole('button', { name: 'Close', exact: true }).click()
  await press('Current Cart Actions')
  await press('End Session')
  // The button that asked for the end may still be there beside the one that confirms it, and
  // `press` fails when two match.
  await counter.getByRole('button', { name: 'End Session' }).last().click()
  await counter.getByText('Starts At').waitFor()
  const orders = await visit('sara', '/pos/orders')
  // The slash and the spaces around the number keep order 1 from being found in the row of order
  // 12.
  await orders.getByRole('row', { name: new RegExp(`/ ${eaten} .*Finished In House`) }).waitFor()
  await orders.getByRole('row', { name: new RegExp(`/ ${sent} .*Delivered Delivery Tarek`) }).waitFor()
  const report = await visit('mona', '/pos/reports/overview')
  await report.locator('.figure-card', { hasText: 'In House' }).first().waitFor()
})
