/*
 * Checks three ways in which messages leave the program: mail to filtered customers, answers in a
 * social media conversation, and an SMS sent by an automation. What was sent is read outside the
 * page, from the mail folder, from the conversation data or from a small HTTP server that plays
 * the SMS provider. The SMS test needs a suite of its own, started after that server, because the
 * suite gets the server's address through its environment.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, inject, onTestFinished, test } from 'vitest'
import { choose, load, openPage, owner, ownSuite, prepare } from './browser'

const mona = () => ({ ...owner(), email: 'mona@demo.example' })
const button = (within: Pick<Page, 'getByRole'>, name: string | RegExp) =>
  within.getByRole('button', { name, exact: true })

/**
 * Each mail file is searched for a one-line comment that holds its header as JSON. A file without
 * one counts as an empty header, matches no subject and drops out. Sorting makes the result
 * independent of the order of the files.
 */
const receiversOf = (subject: string) => {
  const folder = inject('mailFolder')
  const heads = readdirSync(folder).map(name => /<!-- (.*) -->/.exec(readFileSync(join(folder, name), 'utf8'))?.[1])
  return heads
    .map(head => JSON.parse(head ?? '{}'))
    .flatMap(head => (head.subject === subject ? [head.to] : []))
    .sort()
}

test('a mail by filter reaches exactly the customers that were counted', async () => {
  const page = await openPage({ as: owner() })
  await load(page, '/resources/customers')
  await button(page, 'Send Email to Customers').click()
  const dialog = page.getByRole('dialog', { name: 'Send Email to Customers' })
  const found = dialog.locator('.display-5')

  await button(dialog, 'Filter').click()
  // The empty filter finds more than two customers, so the 2 at the end proves that the filter
  // narrows the choice.
  expect(Number(await found.textContent())).toBeGreaterThan(2)
  await dialog.getByPlaceholder('Search by email').fill('george@cedar')
  await dialog.getByText('The filters have changed').waitFor()
  // Once the filters differ from those counted, writing is closed until they are applied again;
  // otherwise the number shown and the receivers could differ.
  expect(await button(dialog, /Write Email$/).count()).toBe(0)

  // Both conditions must hold together: "ma" is in the addresses of Amal and Maged, and "l" has to
  // be in the customer's name.
  await dialog.getByPlaceholder('Search by email').fill('ma')
  await dialog.getByPlaceholder('Search by customer name').fill('l')
  await button(dialog, 'Filter').click()
  const counted = Number(await found.textContent())
  await button(dialog, /Write Email$/).click()
  await dialog.getByLabel('Subject').fill('Counted news')
  await dialog.getByLabel('Message').fill('Dear customer')
  await button(dialog, `Send to ${counted} Customers`).click()
  await dialog.waitFor({ state: 'hidden' })

  // Comparing the whole list rules out a further receiver as well as a second mail to the same
  // one. It is polled because mails may still be on their way when the dialog closes.
  await expect.poll(() => receiversOf('Counted news')).toEqual(['amal@sunrise.example', 'maged@bluewave.example'])
  expect(counted).toBe(2)
})

test('a message to a page shows at once and is answered; a refused answer stays in its box', async () => {
  const page = await openPage({ as: mona(), expected: /422/ })
  // Set up before the load so that the answer is not missed. Awaiting it matters too: a message
  // pushed before the page has joined the channel would not show.
  const joined = page.waitForResponse(/broadcasting\/auth/)
  await load(page, '/social-media/conversations')
  await joined
  await page.getByRole('button', { name: /Dalia Mostafa/ }).click()
  const messages = page.getByRole('log')
  await messages.getByText('open on Saturday?').waitFor()

  const [main, support] = (await prepare('modules/social-media/conversations/groups')).data
  const write = (page_id: string, name: string, message: string) =>
    prepare('modules/social-media/conversations/stand-in', { page_id, name, message })
  // The tags are part of the text and must be displayed as written; if they were taken as markup,
  // the search for the literal text would fail.
  await write(main.id, 'Dalia Mostafa', 'And on <b>Friday</b>?')
  await messages.getByText('And on <b>Friday</b>?').waitFor()

  const box = page.getByRole('textbox', { name: 'Message' })
  await box.fill('x'.repeat(2001))
  await box.press('Enter')
  await page.getByText('Message is too long').waitFor()
  // The refused text stays in the box in full, and no outgoing message is left in the log.
  expect([(await box.inputValue()).length, await messages.locator('.outgoing').count()]).toEqual([2001, 0])
  await box.fill('Yes, from "10" o\'clock')
  await box.press('Enter')
  await messages.locator('.outgoing', { hasText: 'Yes, from "10" o\'clock' }).waitFor()
  const [{ snippet }] = (await prepare(`modules/social-media/conversations?page_id=${main.id}`)).data
  // The quotes must come back as they were typed, neither escaped nor doubled.
  expect(snippet).toBe('Yes, from "10" o\'clock')

  await write(support.id, 'Samir', 'Hello')
  await page.getByRole('button', { name: /Support New messages/ }).click()
  await page.getByRole('button', { name: /Samir/ }).waitFor()
  // Switching to the other page closes the conversation that was open.
  expect(await messages.count()).toBe(0)
})

test('a completed installment sends its SMS with the amount', async () => {
  const taken: Record<string, string>[] = []
  // Collects the whole body before decoding the form fields, as it may arrive in several parts,
  // and then ends with an empty answer of status 200.
  const provider = createServer(async (request, response) => {
    let body = ''
    for await (const part of request) body += part
    taken.push(Object.fromEntries(new URLSearchParams(body)))
    response.end()
  })
  // Port 0 lets the system pick a free port, which can be read only once the server is listening.
  await new Promise<void>(ready => provider.listen(0, '127.0.0.1', ready))
  onTestFinished(() => void provider.close())
  const SMS_EPUSH_URL = `http://127.0.0.1:${(provider.address() as AddressInfo).port}`
  const at = await ownSuite(undefined, { SMS_EPUSH_URL, PRIVATE_HOSTS: '127.0.0.1' })
  for (const [key, value] of Object.entries({ sms_driver: 'epush', epush_integration: '{"username":"nile"}' }))
    await prepare('modules/settings', { group: 'third_party', key, value }, at)

  const page = await openPage({ as: owner(), at, expected: /422/ })
  await load(page, '/core/events')
  await button(page, /Add New$/).click()
  const form = page.getByRole('dialog', { name: 'Create Automation Event' })
  const pick = (label: string, option: string) =>
    choose(page, form.getByRole('combobox', { name: label }), option, { typed: false })
  await form.getByLabel('Name').fill('Receipt by SMS')
  await pick('Trigger', 'Scheduled Payment')
  await pick('Event', 'Completed')
  await button(form, 'Add').click()
  // An event without an action is refused, so one is added next.
  await form.getByText('Add at least one action.').waitFor()

  await button(form, /Add New$/).click()
  await pick('Trigger', 'SMS')
  await pick('Event', 'Send SMS')
  await choose(page, form.locator('.n-select').last(), 'Customer Phone', { typed: false })
  await form.getByLabel('Content').fill('We have received')
  // Puts the amount behind the typed words as a variable, which is replaced when the SMS is sent.
  await button(form, 'Payment Amount').click()
  // A closed action is validated too, and opens if it has an error.
  await button(form, /#1/).click()
  await button(form, 'Add').click()
  // It also opens if the server refuses it.
  await form.getByLabel('Subject').fill('x'.repeat(256))
  // Closes the action again, so that the refusal has something to open.
  await button(form, /#1/).click()
  await button(form, 'Add').click()
  await form.getByText('Subject is too long').waitFor()
  await form.getByLabel('Subject').fill('Receipt')
  await button(form, 'Add').click()
  await form.waitFor({ state: 'hidden' })

  // A large page size, so that an order with a pending payment is among those fetched.
  const orders = (await prepare('modules/common/resources/sales-orders?per_page=100', undefined, at)).data
  const isOpen = ({ status }: { status: string }) => status === 'pending'
  const order = orders.find((one: any) => one.scheduled_payments.some(isOpen))
  const { id, amount, currency } = order.scheduled_payments.find(isOpen)
  await prepare(`modules/common/sales/scheduled-payments/${id}`, { status: 'completed' }, at, 'PUT')
  // Builds the expected text on its own: an amount of 1250 becomes "1,250.00", followed by the
  // currency.
  const message = `We have received ${amount.toLocaleString('en', { minimumFractionDigits: 2 })} ${currency}`
  // The list must have exactly one entry, so a second SMS would fail here, while further fields
  // sent to the provider are ignored.
  await expect.poll(() => taken).toMatchObject([{ to: order.customer.primary_contact.contact_phone.value, message }])

  await load(page, '/resources/sms-messages')
  await button(page.getByRole('row', { name: /Receipt.*Completed/ }), 'View').click()
  await page.getByRole('dialog').getByText(message).waitFor()
})
