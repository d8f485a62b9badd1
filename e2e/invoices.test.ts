/*
 * Sales invoices are followed from the order or the empty form to payment, return, mail, print and
 * signature. Most steps go through the browser, while prepare sets up customers and sales on the
 * server and reads back what was stored, so that a form can't pass by merely showing the right
 * figures. The helpers at the top and saleTo are shared by the tests, and each test works on a
 * customer or buyer with a name of his own. Only the first one runs in a separate suite, because
 * it compares totals of the whole company.
 */
import { modelClass } from '@contract/models'
import jsQR from 'jsqr'
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { startSigningAgent } from '../server/testing/signing-agent'
import { choose, fromMenu, lastMailTo, load, openedBy, openPage, owner, ownSuite, pick, prepare, type } from './browser'

const resources = 'modules/common/resources'
const path = 'modules/invoices/invoices'

/**
 * The last parameter decides which server receives the customer, so a test with its own suite
 * passes its own function. A refusal is caught here, where its cause can be seen, and not at some
 * later click.
 */
const newCustomer = async (company_name: string, phone: string, more = {}, ask = prepare) => {
  const contacts = [{ name: 'Nadia', is_primary: true, contact_phone: { value: phone, country: 'EG' } }]
  const answer = await ask(`${resources}/customers`, {
    company_name,
    country_code: 'EG',
    referral: 'other',
    contacts,
    ...more,
  })
  expect(answer).toMatchObject({ status: 'success' })
  return answer.data
}
/**
 * Takes the first hit of a search, so the code has to be specific enough to find its item first.
 */
const itemOf = async (code: string, ask = prepare) => (await ask(`${resources}/items?search=${code}`)).data[0]
const total = (page: Page) => page.locator('footer .total').innerText()
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

test('an order in three installments is invoiced and delivered, paid in part and returned in part', async () => {
  // Other tests would change the dashboard and the treasury.
  const suite = await ownSuite()
  // Every request of this test must go through this function; a plain prepare would reach the
  // suite of the other tests.
  const ask = (path: string, body?: object) => prepare(path, body, suite)
  await ask('modules/settings', { group: 'wsm', key: 'invoicing_method', value: 'auto' })
  const { data: treasuries } = await ask(`${resources}/treasuries`)
  const [customer, paper] = [await newCustomer('Sphinx Press', '+201155500011', {}, ask), await itemOf('PAP-A4', ask)]
  // 10 x 200 less 10 % is 1,800, and 14 % tax on it make 2,052.
  const { data: order } = await ask(`${resources}/sales-orders`, {
    customer_id: customer.id,
    payment_type: 'installment',
    tax_type: 'percentage',
    discount_type: 'percentage',
    items: [
      {
        itemizable_type: modelClass.item,
        itemizable_id: paper.id,
        quantity: 10,
        currency_price: 200,
        discount_value: 10,
        tax_value: 14,
      },
    ],
  })
  // Three times 684 is the full 2,052. The first payment falls due in 30 days, counted in
  // milliseconds, so nothing is overdue when the dashboard is read at the end.
  const payments = [1, 2, 3].map(month => ({ amount: 684, pay_at: new Date(Date.now() + month * 30 * 86_400_000) }))
  await ask('modules/common/sales/scheduled-payments/bulk', {
    payable_type: modelClass.salesOrder,
    payable_id: order.id,
    payments,
  })

  const page = await openPage({ as: owner(), at: suite })
  // Read as the page reads it: around midnight the browser and the company may have different days.
  const [answer] = await Promise.all([
    page.waitForResponse(/invoices\/reports\/dashboard/),
    load(page, '/invoices/dashboard'),
  ])
  const before = await answer.json()
  const dialog = page.getByRole('dialog')
  const publish = async () => {
    await button(page, 'Publish').click()
    // Pressing Escape must not cancel a request that has been sent.
    const sent = `**/${path}`
    // The route catches the request on its way, presses Escape while the page is waiting and then
    // lets it go on. It serves one request only, so each call of publish sets it up again.
    await page.route(sent, async route => (await page.keyboard.press('Escape'), route.continue()), { times: 1 })
    await choose(page, dialog.locator('.n-base-selection'), 'Cairo', { typed: false })
    await page.waitForURL('**/edit')
  }
  await load(page, '/resources/sales/orders')
  await fromMenu(page, /Sphinx Press/, 'Create Invoice')
  await expect.poll(() => total(page)).toBe('2,052 EGP')
  await publish()
  // The address of the saved invoice is where the test learns its number.
  const id = Number(/(\d+)\/edit/.exec(page.url())![1])

  // After it has been used, the order no longer fills a new invoice.
  await page.getByRole('link', { name: 'Sales Invoices' }).last().click()
  await page.getByRole('button', { name: 'Add New' }).click()
  // A form that had still taken the order would show 2,052 here.
  await expect.poll(() => total(page)).toBe('1.14 EGP')
  await page.goBack()

  // The pattern is anchored at both ends so that no other entry containing the word is chosen.
  await fromMenu(page, /Sphinx Press.*Unpaid/, /^Pay$/)
  await dialog.getByLabel('Payment Amount').fill('684')
  await button(page, 'Pay').click()
  await fromMenu(page, /Sphinx Press.*Partly Paid/, 'Create Return')
  // The return starts from everything that was invoiced; the quantity is reduced only after these
  // lines have been filled in.
  await expect.poll(() => total(page)).toBe('2,052 EGP')
  await page.getByLabel('Qty').fill('1')
  await publish()
  // The return is published with one piece and then corrected to two. Two are worth 2 x 200 less
  // 10 %, plus 14 %, which is 410.40, and the stock must follow the correction too.
  await page.getByLabel('Qty').fill('2')
  await button(page, 'Save').click()
  await choose(page, dialog.locator('.n-base-selection'), 'Cairo', { typed: false })
  await dialog.waitFor({ state: 'detached' })

  await load(page, '/invoices/sales')
  // 2,052 - 684 - 410.40 leaves 957.60, the amount that the customer's balance must show as well.
  await page.getByRole('row', { name: /Sphinx Press.*2,052 EGP 957.6 EGP Published.*Partly Paid/ }).waitFor()
  const { data: invoice } = await ask(`${path}/${id}`)
  expect(invoice.scheduled_payments.map(({ status }: any) => status)).toEqual(['completed', 'pending', 'pending'])
  const [paid] = invoice.scheduled_payments
  const { data: statement } = await ask(`${resources}/customers/${customer.id}/balance`)
  expect(statement.balance.total_amount).toBe(957.6)

  // The page chose the treasury for the payment, so it is looked up through the completed
  // installment. Its balance was read before any sale, which is why exactly 684 are added.
  const treasury = treasuries.find(({ id }: any) => id === paid.treasury_id)
  const cash = (treasury.account.total_amount + 684).toLocaleString('en')
  await load(page, '/general-finances/treasuries')
  await page.getByRole('row', { name: `${treasury.name} ${cash}` }).waitFor()

  await load(page, '/invoices/dashboard')
  // Only the growth is fixed; the amounts read at the start are added to it. The sum is rounded
  // after adding, and the names must stand in the order of the cards, as the texts are compared
  // one by one.
  const grown = { totalSales: 2052, totalBounces: 410.4, totalPaymentsAmount: 684, totalDue: 957.6, totalOverDue: 0 }
  const cards = Object.entries(grown).map(([name, more]) => Math.round(before[name] + more).toLocaleString('en'))
  await expect.poll(() => page.locator('.figure-card .value bdi').allInnerTexts()).toEqual(cards)

  const notes = (await ask('modules/wsm/transactions')).data.filter((note: any) => note.customer_id === customer.id)
  // Although the return was saved twice, there must be one refund note. Sorting makes the order of
  // the answer irrelevant.
  expect(notes.map((note: any) => note.type).sort()).toEqual(['delivery_note', 'refund_note'])
})

test('the menu of a low row stands beside its button, so that a double click cancels nothing', async () => {
  const page = await openPage({ as: owner() })
  await load(page, '/invoices/sales')
  const opener = page.locator('button.opener').last()
  await opener.click()
  const menu = page.locator('.n-dropdown-menu')
  const ends = async () => [(await menu.boundingBox())!, (await opener.boundingBox())!]
  // The menu has to end above the button. If it covered the button, the second half of a double
  // click would land on an entry.
  await expect.poll(async () => ends().then(([{ y, height }, button]) => y + height <= button.y)).toBe(true)
  // The double click closes and reopens the menu, and the click after it closes it for good. No
  // dialog may have been opened by any of them.
  await opener.dblclick()
  await opener.click()
  await menu.waitFor({ state: 'detached' })
  expect(await page.getByRole('dialog').count()).toBe(0)
})

test('a seller types an invoice without the mouse, and is asked for a rate that could not be looked up', async () => {
  await newCustomer('Karnak Exports', '+201155500022', { currency: 'USD' })
  await newCustomer('Luxor Imports', '+201155500033')
  const page = await openPage({ as: { ...owner(), email: 'karim@demo.example' }, expected: /500|exchange-rates/ })
  // The lookup of the rate is made to fail, which is the only way for the form to have to ask for
  // it.
  await page.route('**/currency-exchange-rates/USD*', route => route.fulfill({ status: 500, json: {} }))
  await load(page, '/invoices/sales/create')
  // The cursor must already be in the field when the page is ready, as the test never clicks.
  await page.locator('.customer input:focus').waitFor()
  // The test presses Enter before the search has answered, while another customer is first in the list.
  await type(page, 'Karnak')
  await page.locator('.invoice-lines input:focus').waitFor()
  // Nor does he wait for an item before he types its quantity and price.
  await page.route('**/resources/items?*', async route => {
    // Holding the answer back for a second makes sure that quantity and price are typed before the
    // item is known.
    await new Promise(answer => setTimeout(answer, 1000))
    await route.continue()
  })
  // Each entry holds the code, the key that accepts it and the texts for the following fields,
  // beginning with quantity and price. Enter and Tab are both tried, and the space in the second
  // line is a key press on a field, not a text.
  for (const [code, key, ...texts] of [
    ['LAP-14', 'Enter', '2', '500', '', ''],
    ['MON-24', 'Tab', '1', '100', ' ', ''],
  ]) {
    await type(page, code)
    await page.keyboard.press(key)
    for (const text of texts) await type(page, text)
  }
  // Two lines were typed, and a third stands ready for the next item.
  await expect.poll(() => page.locator('.invoice-lines tbody').count()).toBe(3)
  expect(await page.getByRole('checkbox', { name: 'Tax Included', checked: true }).count()).toBe(1)
  await page.keyboard.press('Control+Enter')
  await page.getByText('The exchange rate is not known').waitFor()
  // The rate is typed without choosing a field, so the question must have taken the cursor.
  await page.keyboard.type('50')
  await page.keyboard.press('Control+Enter')
  await page.waitForURL('**/edit')
  const { data } = await prepare(`${path}/${/(\d+)\/edit/.exec(page.url())![1]}`)
  // Proves that the early Enter picked the customer who was typed and not the one listed first.
  expect(data.to_name).toBe('Karnak Exports')
  // 1,254 in the customer's currency at the typed rate of 50 are 62,700.
  expect(data).toMatchObject({ currency: 'USD', currency_total: 1254, total: 62_700, status: 'unpaid' })
  expect(data.items[1].cost).toBeCloseTo((await itemOf('MON-24')).avg_cost, 2)
})

test('what a seller goes on typing while a new invoice is saved stays in it, and goes with the next save', async () => {
  await newCustomer('Edfu Traders', '+201155500044')
  const page = await openPage({ as: owner() })
  await load(page, '/invoices/sales/create')
  await page.locator('.customer input:focus').waitFor()
  await type(page, 'Edfu')
  await page.locator('.invoice-lines input:focus').waitFor()
  await pick(page, 'MON-24', 'Monitor')
  // Does nothing until a request is being held and then becomes the function that releases it, so
  // it can be called at any time.
  let answer = () => {}
  await page.route(`**/${path}`, async route => {
    // The server gets the request at once and stores the invoice; only its answer is kept from the
    // page. That is the moment in which the seller goes on typing.
    const response = await route.fetch()
    await new Promise<void>(resolve => (answer = resolve))
    await route.fulfill({ response })
  })
  const quantity = page.getByLabel('Qty')
  // Returns with the request sent but perhaps unanswered. The additional text is typed at the
  // cursor, so it also depends on saving not taking the cursor out of the cell.
  const save = async (typed: string, more: string) => {
    await quantity.fill(typed)
    const sent = page.waitForRequest(request => request.method() !== 'GET' && request.url().includes(path))
    await page.keyboard.press('Control+s')
    await sent
    await page.keyboard.type(more)
  }
  // 1 is what the server stores, and 2 follows while its answer is held, so the cell reads 12.
  await save('1', '2')
  // Each attempt first releases the answer and then reads the address, because the answer may not
  // yet be held at the first attempt.
  await expect.poll(() => (answer(), page.url())).toMatch(/edit$/)
  // The cursor is still in its cell, and no dialog has asked whether to leave the page.
  await page.keyboard.type('3')
  expect([await quantity.inputValue(), await page.getByRole('dialog').count()]).toEqual(['123', 0])
  await page.unroute(`**/${path}`)
  await save('123', '')
  const at = `${path}/${/(\d+)\/edit/.exec(page.url())![1]}`
  // The digits typed during and after the first save arrive with the second, and in the same line,
  // not in an added one.
  await expect.poll(async () => (await prepare(at)).data.items.map((line: any) => line.quantity)).toEqual([123])
})

/**
 * The given client is spread last and may replace any of the defaults. The item's name holds an
 * apostrophe, a percent sign, one backslash and Arabic letters, on which careless escaping would
 * stumble; 100 and 14 % tax come to 114.
 */
const saleTo = async (client: object) => {
  const items = [{ name: "O'Hara's 5% \\ ورق", quantity: 1, currency_price: 100, tax_value: 14 }]
  return (await prepare(path, { is_draft: false, items, ...client })).data
}
const anonymousSale = (to_name: string) => saleTo({ client_type: 'anonymous', to_name })

test('of two sellers who correct one invoice each keeps his work, and the second to change its lines is told', async () => {
  const { id } = await anonymousSale('Kom Ombo Traders')
  const stored = async () => {
    const { po, items } = (await prepare(`${path}/${id}`)).data
    return [po, items[0].quantity]
  }
  // The browser logs a refused request even if the form handles it.
  const sellers = [0, 1].map(() => openPage({ as: owner(), expected: /409/ }))
  const [first, second] = await Promise.all(sellers)
  // Both sellers must have loaded the invoice before either of them saves, or there would be
  // nothing to conflict.
  for (const page of [first, second]) await load(page, `/invoices/sales/${id}/edit`)
  const save = async (page: Page, label: string, typed: string) => {
    await page.getByLabel(label, { exact: true }).fill(typed)
    await page.keyboard.press('Control+s')
  }
  await save(first, 'Qty', '3')
  await expect.poll(stored).toEqual([null, 3])
  // The second form still shows the old quantity of 1. The stored 3 must survive its save, so a
  // seller's change may not carry along lines he has not touched.
  await save(second, 'Purchase Order No.', 'A-7')
  await expect.poll(stored).toEqual(['A-7', 3])

  await save(first, 'Qty', '4')
  await expect.poll(stored).toEqual(['A-7', 4])
  // Both have now changed the lines since the second seller loaded them, so his 5 is refused. It
  // stays in his form until he asks for the newer state himself, and the server keeps 4.
  await save(second, 'Qty', '5')
  await second.getByText('Somebody else has changed this').waitFor()
  expect(await second.getByLabel('Qty', { exact: true }).inputValue()).toBe('5')
  await button(second, 'Load Newer State').click()
  await expect.poll(() => second.getByLabel('Qty', { exact: true }).inputValue()).toBe('4')
  expect(await stored()).toEqual(['A-7', 4])
})

test.each([
  ['en', 'Send Email', 'Send'],
  ['ar', 'إرسال بريد', 'إرسال'],
] as const)('an invoice is drawn with a QR code that scans, and mailed (%s)', async (locale, entry, send) => {
  const customer = await newCustomer(`Reader ${locale}`, { en: '+201155598031', ar: '+201155598032' }[locale])
  const invoice = await saleTo({ customer_id: customer.id })
  const page = await openPage({ as: owner(), locale })
  await load(page, '/invoices/sales')
  await fromMenu(page, new RegExp(`Reader ${locale}`), entry)
  const scanned = async () => {
    const { pixels, size } = await page.locator('canvas.pdf-preview').evaluate((canvas: HTMLCanvasElement) => {
      // Only the upper third of the page is searched for the code. jsQR needs exactly the width
      // and height that belong to these pixels, so both are returned together.
      const size = [canvas.width, Math.ceil(canvas.height / 3)] as const
      const { data } = canvas.getContext('2d')!.getImageData(0, 0, ...size)
      return { pixels: btoa(Array.from(data, byte => String.fromCharCode(byte)).join('')), size }
    })
    // The text of the code is base64 itself and is decoded once more. While no code can be found
    // the result is an empty text, and the poll tries again until the page is drawn.
    return Buffer.from(
      jsQR(new Uint8ClampedArray(Buffer.from(pixels, 'base64')), ...size)?.data ?? '',
      'base64',
    ).toString()
  }
  // Each field is a byte for its number, a byte for its length and then the text: \x02\x0b
  // announces field 2 with the 11 characters of 100-234-567, and \x04\x03 field 4 with the three
  // of 114. The date must therefore be 24 characters long, as \x18 says.
  await expect
    .poll(scanned, { timeout: 30_000 })
    .toContain(`\x02\x0b100-234-567\x03\x18${invoice.invoice_date}\x04\x03114\x05\x0214`)

  await page.getByRole('dialog').locator('.n-base-selection').click()
  await page.keyboard.type(`reader-${locale}@example.com`)
  const [answer] = await Promise.all([page.waitForResponse('**/email/send'), button(page, send).click()])
  expect(answer.status()).toBe(200)
  // Reading as latin1 keeps one character for each byte, so the beginning and the end of the
  // attachment can be compared. Both are checked, since a file cut short would still begin
  // correctly.
  const pdf = Buffer.from(/base64,([^"]+)/.exec(await lastMailTo(`reader-${locale}@example.com`))![1], 'base64')
  expect(pdf.toString('latin1')).toMatch(/^%PDF-[^]+%%EOF\s*$/)
})

test('a drawn order is opened and downloaded', async () => {
  const page = await openPage({ as: owner(), pdfViewer: true })
  await load(page, '/resources/sales/orders')
  await fromMenu(page, /EGP/, 'Edit')
  // Acts on the last dialog at the time of the call. The first 'Print' therefore belongs to the
  // order and the second to the preview that was opened over it.
  const press = (name: string) => page.getByRole('dialog').last().getByRole('button', { name }).click()
  await press('Print')
  await page.locator('canvas.pdf-preview').waitFor()
  expect((await openedBy(page, () => press('Print'))).toString('latin1')).toMatch(/^%PDF/)
  // The download is awaited together with the click, because it may start before a later line
  // could listen for it.
  const [file] = await Promise.all([page.waitForEvent('download'), press('Download')])
  expect(file.suggestedFilename()).toMatch(/^sale_order_\d+\.pdf$/)
  expect(readFileSync(await file.path(), 'latin1')).toMatch(/^%PDF/)
})

test('an invoice is signed by the agent, which may also be missing or have no token', async () => {
  const invoice = await anonymousSale('Signed Sale')
  const page = await openPage({ as: owner(), expected: /WebSocket/ })
  await load(page, '/invoices/sales')
  // Each attempt closes its dialog and waits until it is gone, since it would cover the row that
  // the next attempt needs.
  const sign = async (outcome: string) => {
    await fromMenu(page, /Signed Sale/, 'Sign as E-Invoice')
    await page.getByRole('dialog').getByText(outcome).waitFor()
    await page.keyboard.press('Escape')
    await page.getByRole('dialog').waitFor({ state: 'hidden' })
  }
  // This has to come before the agent is started, as it relies on nobody answering the page.
  await sign('The signing tool was not found')
  const agent = await startSigningAgent('NO_DEVICE_DETECTED')
  // Registered as soon as the agent runs, so it is stopped even if a later expectation fails.
  onTestFinished(async () => void (await agent.stop()))
  await sign('No signing token is connected')
  // The same agent goes on running and merely stops reporting the failure, as if a token had been
  // plugged in.
  agent.failure = undefined
  await sign('its signature is recorded')
  // Exactly one text was signed, so the failed attempts left none behind. String.raw keeps both
  // backslashes, which is how JSON writes the single one in the item's name.
  expect(agent.signed).toEqual([expect.stringContaining(String.raw`"O'Hara's 5% \\ ورق"`)])
  expect((await prepare(`${path}/${invoice.id}`)).data.eta_submitted_at).not.toBeNull()
})
