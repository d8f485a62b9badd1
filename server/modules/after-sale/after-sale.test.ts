/*
 * Tests service contracts, service orders, repairs and their invoices over the API, from counter
 * readings to reports. `workshop` sets up a company with one contract and returns helpers that
 * share its ids. Most tests follow one path: `serve` records readings, `prefill` derives an
 * invoice from the contract's present state, `charge` posts it, and `pay` or `giveBack` settles or
 * returns it. Parts take another path, through `repair`, an order to the warehouse and a receipt.
 * The expected amounts follow from the terms in `workshop`, so changing a price, allowance or
 * stock there changes figures in many tests.
 */
import { contractInvoiceLines } from '@contract/after-sale'
import type { PermissionKey } from '@contract/apps'
import { modelClass } from '@contract/models'
import { expect, test } from 'vitest'
import { asOwner } from '../../core/callers'
import { expectSoundBooks, trialBalance } from '../../testing/books'
import type { Answer, Caller } from '../../testing/company'
import { upload } from '../../testing/spreadsheets'
import { company } from '../../testing/suite'
import { customers } from '../customers/tables'
import { invoices as invoiceTable } from '../invoices/tables'
import { items } from '../items/tables'
import { placeOlderPeriods } from './older-periods'
import { serviceContracts } from './tables'

const path = 'modules/afs'
const requests = `${path}/after-sale-services`
const invoices = 'modules/invoices/invoices'
const notes = 'modules/wsm/transactions'

/**
 * Unwraps an answer that has to succeed. Any other status throws with the body, so a failed step
 * stops the test where it happens. Requests that may be refused are sent without it.
 */
const made = async (answer: Promise<Answer>) => {
  const { status, body } = await answer
  if (status !== 200) throw new Error(JSON.stringify(body))
  return body.data
}

/** Two printers under a monthly contract with a quarterly invoice, and a warehouse with three toner cartridges. */
const workshop = async () => {
  const here = await company()
  const { owner } = here
  // Customers and items are inserted straight into the database, so they do not depend on the
  // endpoints of other modules.
  const { lotus, palm, printer, toner } = await asOwner(here, async ({ db }) => {
    const customer = (company_name: string) => ({ company_name, country_code: 'EG', referral: 'Google' })
    const [lotus, palm] = await db
      .insert(customers)
      .values([customer('Lotus'), customer('Palm')])
      .returning()
    const [printer, toner] = await db
      .insert(items)
      .values([
        { name: 'Printer', code: 'PRN', price: 9000 },
        { name: 'Toner', code: 'TNR', price: 700, lifetime: 5000 },
      ])
      .returning()
    return { lotus, palm, printer, toner }
  })
  const warehouse = await made(owner.post('modules/wsm/warehouses', { name: 'Main', code: 'M', is_primary: true }))
  // Adds toner at 640 apiece. Each call makes a note of its own, so repeated calls add up. The
  // tests derive inventory values and part costs from the 640.
  const stock = (quantity: number) =>
    made(
      owner.post(notes, {
        type: 'opening_stock',
        warehouse_id: warehouse.id,
        date: '2026-01-01',
        items: [{ id: toner.id, quantity, custom_cost: 640 }],
      }),
    )
  await stock(3)

  // The prefix is the first letter of the name, B or C. A part can name its counter by it.
  const counter = async (name: string) => made(owner.post(`${requests}/consumption-costs`, { name, prefix: name[0] }))
  const [black, color] = [await counter('Black'), await counter('Color')]
  // For a quarter each unit costs 3 × 450 = 1350. It may print 3 × (1000 + 200) = 3600 black pages
  // and 3 × 100 = 300 in color. Further pages cost 0.35 and 1.2.
  const contract = await made(
    owner.post(`${path}/service-contracts`, {
      contractable_id: lotus.id,
      contractable_type: modelClass.customer,
      type: 'paid_service',
      coverage_starts_at: '2026-01-01',
      amount_type: 'monthly',
      invoicing_period: 'quarter',
      devices: [
        {
          item_id: printer.id,
          cost: 450,
          device_unit_codes: ['A-1', 'A-2'],
          location_coords: '30.05,31.24',
          consumption_costs: {
            [black.id]: { amount: 1000, free_amount: 200, cost: 0.35 },
            [color.id]: { amount: 100, cost: 1.2 },
          },
        },
      ],
    }),
  )
  const read = (id = contract.id, by: Caller = owner) => made(by.get(`${path}/service-contracts/${id}`))

  /** The counters of A-1 and then of A-2, black before color. */
  const devices = (shown: number[]) => [
    {
      item_id: printer.id,
      device_unit_codes: ['A-1', 'A-2'],
      consumption_costs: shown.map((amount, place) => ({
        unit_code: place < 2 ? 'A-1' : 'A-2',
        consumption_id: [black, color][place % 2].id,
        contract_device_id: contract.devices[0].id,
        amount,
      })),
    },
  ]
  // `shown` has four readings in the order of `devices`. What stands in `more` comes last and so
  // overrides the customer, contract or devices.
  const serve = (shown: number[], more: object = {}, by: Caller = owner) =>
    made(by.post(requests, { serviceable_id: lotus.id, contract_id: contract.id, devices: devices(shown), ...more }))

  // Builds the invoice as a form would, from the contract as it is now. `service_order_id`,
  // `charged_order_id` and `charged_months` record the state it was built from. Tests keep an old
  // result and post it later to see that a form which has been overtaken is refused.
  const prefill = async () => {
    const now = await read()
    return {
      is_draft: false,
      client_type: 'customer',
      invoiceable_id: lotus.id,
      targetable_type: modelClass.afsServiceContract,
      targetable_id: contract.id,
      target_type: 'maintenance',
      service_order_id: now.invoiceable_service_order?.id ?? null,
      charged_order_id: now.invoiceable_service_order?.charged_order_id,
      charged_months: now.open_period?.charged_months,
      currency: 'EGP',
      currency_rate: 1,
      items: contractInvoiceLines(now, now.devices, 'Extra cost of'),
    }
  }
  // Returns the bare answer, because several tests expect a refusal. Those that need the invoice
  // wrap the call in `made`.
  const charge = async (by: Caller = owner) => by.post(invoices, await prefill())
  const pay = (id: number, amount: number) =>
    made(
      owner.post('modules/common/sales/scheduled-payments', {
        payable_type: modelClass.invoice,
        payable_id: id,
        amount,
        status: 'completed',
      }),
    )

  // Takes an invoice, or anything with its id and the lines to return, and posts a return that
  // refers to it. Like `charge`, it leaves the status to the caller.
  const giveBack = ({ id, items }: { id: number; items: object[] }) =>
    owner.post(invoices, {
      type: 'bounce_invoice',
      is_draft: false,
      reference_id: id,
      invoiceable_id: lotus.id,
      currency: 'EGP',
      items,
      warehouse_id: warehouse.id,
      validate_wsm_stock: true,
    })

  // Saves the repair of the service order with this id. `items` has to be sent as a JSON string
  // within the body.
  const repair = (id: number, body: object = {}, by: Caller = owner) => by.post(`${requests}/repair/${id}`, body)
  /** Toner for A-1. */
  const part = ({ devices }: { devices: { id: number }[] }, quantity: number, more: object = {}) => ({
    service_device_id: devices[0].id,
    unit_code: 'A-1',
    item_id: toner.id,
    quantity,
    price: 700,
    ...more,
  })
  return {
    here,
    owner,
    lotus,
    palm,
    printer,
    toner,
    warehouse,
    black,
    color,
    contract,
    stock,
    read,
    devices,
    serve,
    prefill,
    charge,
    pay,
    giveBack,
    repair,
    part,
  }
}

/**
 * The readings of one quarter. The installation sets the starting point, and a 0 in the second
 * visit does not count as a reading, or color would start again from 0 after 300. The last order
 * is returned, because the invoice will refer to it.
 */
const quarter = async (shop: Awaited<ReturnType<typeof workshop>>) => {
  await shop.serve([5000, 300, 0, 0], { type: 'installation' })
  await shop.serve([7900, 0, 0, 0])
  return shop.serve([9140, 641, 3250, 290])
}

test('a contract charges what its counters say beyond the allowance of each unit, once', async () => {
  const shop = await workshop()
  const { here, owner, serve, charge, pay, read, devices } = shop
  const march = await quarter(shop)
  // Unit A-1 printed 9140 - 5000 = 4140 black pages, 540 beyond 3600, which makes 189, and 341 in
  // color, 41 beyond 300, which makes 49.2. A-2 stays below with 3250 and 290. What it leaves
  // unused does not help A-1.
  expect((await shop.prefill()).items.map(({ name, price, quantity }) => [name, price, quantity])).toEqual([
    ['Printer', 1350, 2],
    ['Printer (Extra cost of Black)', 189, 1],
    ['Printer (Extra cost of Color)', 49.2, 1],
  ])
  const first = await made(charge())
  // The total is 2 × 1350 + 189 + 49.2 = 2938.2.
  expect(first).toMatchObject({ total: 2938.2, service_order_id: march.id, total_cost: 0 })

  // While the first invoice is unpaid, no second one is accepted for the contract.
  const again = await charge()
  expect([again.status, again.body.message]).toEqual([409, expect.stringContaining('pay')])
  // Readings that have been billed are fixed, and so is the order that holds them. Its other
  // fields, such as the type below, can still change.
  const changed = await owner.put(`${requests}/${march.id}`, { devices: devices([9000, 641, 3250, 290]) })
  expect(changed.status).toBe(409)
  expect((await owner.put(`${requests}/${march.id}`, { type: 'repair' })).status).toBe(200)
  expect((await owner.delete(`${requests}/${march.id}`)).status).toBe(409)

  await pay(first.id, 2938.2)
  expect((await read()).invoiceable_service_order).toBeNull()
  await serve([10000, 0, 0, 0])
  const second = await made(charge())
  // From 9140 to 10000 are 860 pages, well within the new allowance, so just the 2 × 1350 for the
  // printers remain.
  expect(second.items.map(({ net_amount }: any) => net_amount)).toEqual([2700])
  await expectSoundBooks(here)
})

test('a device owes what it has printed under the contract, also if it was exchanged, taken out or brought back', async () => {
  const shop = await workshop()
  const { owner, lotus, printer, black, contract, charge, giveBack, pay } = shop
  const [line] = contract.devices
  // Records one black reading for one unit. It reads `line.id` at the time of the call, so it
  // follows when the test moves on to another contract line.
  const show = (unit_code: string, amount: number, type = 'repair') =>
    made(
      owner.post(requests, {
        serviceable_id: lotus.id,
        contract_id: contract.id,
        type,
        devices: [
          {
            item_id: printer.id,
            device_unit_codes: [unit_code],
            consumption_costs: [{ unit_code, amount, consumption_id: black.id, contract_device_id: line.id }],
          },
        ],
      }),
    )
  // Replaces the contract's devices by a single one, made from `line` and the given changes. An
  // `id` of undefined makes it a new line instead of a change to the old one.
  const place = (device: object) =>
    made(owner.put(`${path}/service-contracts/${contract.id}`, { devices: [{ ...line, ...device }] }))
  const extra = async () =>
    (await shop.prefill()).items.filter(({ name }) => name.includes('Black')).map(({ price }) => price)
  // The same terms for black as in `workshop`, with 3600 pages a quarter.
  const granted = { [black.id]: { amount: 1000, free_amount: 200, cost: 0.35 } }

  // A new machine has printed 4,600 pages, which is 1,000 more than the 3,600 of the quarter. A used one replaces it
  // and prints 3,700.
  await show('A-1', 0, 'installation')
  await show('A-1', 4600)
  await place({ device_unit_codes: ['B-1'], consumption_costs: granted })
  await show('B-1', 90_000)
  await show('B-1', 93_700)
  // A-1 owes 1000 × 0.35 = 350 and B-1 owes 100 × 0.35 = 35, together on one line because both
  // stood on the same contract line. The first reading of B-1, 90,000, is a starting point and is
  // not charged.
  expect(await extra()).toEqual([385])
  const first = await made(charge())
  await pay(first.id, first.total)
  expect(await shop.read()).toMatchObject({ invoiceable_service_order: null })

  // The first machine comes back on a new line, after 20,000 pages elsewhere. The other one has printed 3,800 pages
  // until then.
  await show('B-1', 97_500)
  await place({ id: undefined, device_unit_codes: ['A-1'], consumption_costs: { [black.id]: { cost: 0.5 } } })
  // The next readings must name the new line, so its id is read back first.
  line.id = (await shop.read()).devices[0].id
  await show('A-1', 24_600)
  await show('A-1', 24_700)
  // The new line has no allowance: 100 pages at 0.5 are 50. On the old line B-1 printed 97,500 -
  // 93,700 = 3800, which is 200 beyond the allowance, or 70.
  expect(await extra()).toEqual([50, 70])
  const second = await made(charge())
  expect(await extra()).toEqual([])
  await made(giveBack(second))
  // The return opens both amounts again, unchanged.
  expect(await extra()).toEqual([50, 70])
  await expectSoundBooks(shop.here)
})

test('a canceled or wholly returned invoice opens its counters again, and moves no goods', async () => {
  const shop = await workshop()
  const { here, owner, serve, charge, read, devices } = shop
  const march = await quarter(shop)
  const first = await made(charge())
  // A contract invoice bills service and no stock, so a delivery note for it is refused.
  const note = await owner.post(`${invoices}/${first.id}/delivery-note/${shop.warehouse.id}`)
  expect(note.status).toBe(409)
  expect((await owner.delete(`${invoices}/${first.id}`)).status).toBe(200)
  await serve([10000, 0, 0, 0])
  const second = await made(charge())
  // With the first invoice canceled, counting starts at 5000 again: 10000 - 5000 - 3600 = 1400
  // pages at 0.35 are 490. The 41 color pages come back as well.
  expect(second.items.map(({ net_amount }: any) => net_amount)).toEqual([2700, 490, 49.2])

  const back = await made(shop.giveBack(second))
  expect(back.target_type).toBe('maintenance')
  expect((await read()).invoiceable_service_order).not.toBeNull()
  // After the return the readings of March are no longer billed and may be corrected. 9150 still
  // lies between its neighbors, 7900 and 10000.
  expect((await owner.put(`${requests}/${march.id}`, { devices: devices([9150, 641, 3250, 290]) })).status).toBe(200)

  // If the return could be deleted, the customer would pay for the same pages twice.
  const third = await made(charge())
  expect((await owner.delete(`${invoices}/${back.id}`)).status).toBe(409)
  // The newest invoice can still be canceled, although the return before it cannot be deleted.
  expect((await owner.delete(`${invoices}/${third.id}`)).status).toBe(200)
  await expectSoundBooks(here)
})

test('a contract, its customer and its invoices stay together, and the newest invoice is taken back first', async () => {
  const shop = await workshop()
  const { owner, palm, contract, serve, charge, giveBack } = shop
  await quarter(shop)
  const prefill = await shop.prefill()
  // An invoice for the contract must go to the contract's own customer, neither to another one nor
  // to an anonymous one.
  for (const other of [{ invoiceable_id: palm.id }, { client_type: 'anonymous' }])
    expect((await owner.post(invoices, { ...prefill, ...other })).status).toBe(422)
  const first = await made(charge())
  // Posts to an existing invoice, which changes it.
  const change = (body: object) => owner.post(`${invoices}/${first.id}`, body)
  // Cutting the tie to the contract would leave the billed counters without an invoice that stands
  // for them.
  expect((await change({ targetable_type: null, targetable_id: null })).status).toBe(409)
  expect((await change({ invoiceable_id: palm.id })).status).toBe(422)
  expect((await change({ po: '7' })).body.data).toMatchObject({ po: '7', service_order_id: first.service_order_id })
  // Nor can the contract move to another customer once it has been invoiced.
  const moved = await owner.put(`${path}/service-contracts/${contract.id}`, { contractable_id: palm.id })
  expect(moved.status).toBe(409)

  await shop.pay(first.id, 2938.2)
  // 14000 - 9140 = 4860 pages, 1260 beyond the allowance, so the second invoice has pages of its
  // own to charge.
  await serve([14000, 0, 0, 0])
  const second = await made(charge())
  // The second invoice charges only the pages after the first one. Without the first, nobody would pay for its pages.
  const refused = await giveBack(first)
  expect([refused.status, refused.body.message]).toEqual([409, expect.stringContaining('newer invoice')])
  const back = await made(giveBack(second))
  // Begun at a moment when the second invoice is returned and the first still counts, so it starts
  // from the first one's readings. Returning the first below makes it outdated.
  const begun = await shop.prefill()
  await made(giveBack(first))
  // The same would happen if only the second were charged again, or an invoice that was begun while the first still
  // counted.
  expect((await owner.delete(`${invoices}/${back.id}`)).body.message).toContain('anew')
  expect((await owner.post(invoices, begun)).body.message).toContain('meanwhile')
  // With both invoices returned, one new invoice covers black from 5000 to 14000, so it exceeds
  // the first, which ended at 9140.
  expect((await made(charge())).total).toBeGreaterThan(first.total)
})

test('of two members who invoice a contract at once, one is refused', async () => {
  const shop = await workshop()
  await quarter(shop)
  // Both forms are filled in before either is posted, so they charge the same counters.
  const [one, other] = [await shop.prefill(), await shop.prefill()]
  const answers = await Promise.all([one, other].map(body => shop.owner.post(invoices, body)))
  // Which of the two wins is left open, hence the sorting.
  expect(answers.map(({ status }) => status).sort()).toEqual([200, 409])
  // The other member has begun before the first invoice was paid, so his invoice would charge the same counters again.
  const { id } = answers.find(({ status }) => status === 200)!.body.data
  await shop.pay(id, 2938.2)
  // Payment has removed the reason to wait, so this refusal rests on the outdated form alone.
  expect((await shop.owner.post(invoices, other)).status).toBe(409)
})

test('parts leave the stock once they are confirmed: short, denied, ordered again and added later', async () => {
  const { here, owner, serve, repair, part, stock } = await workshop()
  const request = await serve([5000, 300, 0, 0])
  const { id } = request
  const order = () => owner.post(`${requests}/repair/${id}/order-parts`)
  // Reads the state afresh from the server. It is null as long as no parts have been saved for the
  // repair.
  const status = async () => (await made(owner.get(`${requests}/${id}`))).repair?.spare_items_status ?? null
  const saved = async (...items: object[]) => made(repair(id, { items: JSON.stringify(items) }))
  // Ids of the notes for this repair that the warehouse has not completed yet.
  const pending = async () =>
    (await made(owner.get(`${notes}?state=pending&reference_id=${id}`))).map((note: any) => note.id)

  expect(await status()).toBeNull()
  let parts = (await saved(part(request, 5))).items
  // Parts that nobody has confirmed cannot be ordered.
  expect([await status(), (await order()).status]).toEqual(['pending', 409])
  parts = (await saved({ ...parts[0], is_confirmed: true })).items
  expect(await status()).toBe('confirmed')
  // Five cartridges are wanted and three are in stock. The refusal names the item that is short.
  const short = await order()
  expect([short.status, short.body.message]).toEqual([422, expect.stringContaining('Toner')])

  // Now there are seven, enough for the five.
  await stock(4)
  await made(order())
  // A second order while the first is on its way would take the same parts twice.
  expect([await status(), (await order()).status]).toEqual(['ordered', 409])
  // Deleting the pending note is how the warehouse denies the parts. They can be ordered again
  // afterwards.
  await owner.delete(`${notes}/${(await pending())[0]}`)
  expect(await status()).toBe('denied')
  await made(order())
  // The five leave the stock, and two remain for the part added next.
  await made(owner.post(`${requests}/repair/${id}/receive-parts`))
  expect(await status()).toBe('received')

  // Parts that have left the stock stay on the repair, whatever a form sends, and it is told so.
  const { title, data } = (await repair(id, { items: JSON.stringify([part(request, 2, { is_confirmed: true })]) })).body
  expect(title).toMatch(/stays until/)
  parts = data.items
  // The form sent just the new part of 2. The 5 that were received are kept and follow it.
  expect(parts.map(({ quantity }: any) => quantity)).toEqual([2, 5])
  // The status falls back from received, because the new part has yet to be ordered.
  expect(await status()).toBe('confirmed')
  await made(order())
  // Completing the note in the warehouse has the same effect as receiving the parts on the repair.
  await made(owner.put(`${notes}/${(await pending())[0]}/state`, { value: 'completed' }))
  expect(await status()).toBe('received')
  // Deleting the order would leave parts that are gone from the stock without a reason.
  expect((await owner.delete(`${requests}/${id}`)).status).toBe(409)

  await made(owner.put(`${requests}/${id}/repaired`, { repaired: true }))
  // A repair that has been marked as done takes no further changes.
  expect((await repair(id)).status).toBe(409)
  await expectSoundBooks(here)
})

test('an invoice bills the parts of repairs where they left, and what is left of them is offered', async () => {
  const { here, owner, lotus, palm, printer, toner, serve, repair, part, stock, warehouse } = await workshop()
  // The book value of the stock in units of 640. While all toner costs 640 this is the number of
  // cartridges; later it may be a fraction.
  const inventory = async () => (await trialBalance(here)).inventory! / 640
  // Makes a service order whose parts are confirmed, ordered and received, and returns its id.
  // Each entry is a quantity with optional changes, such as a free part.
  const handOut = async (...parts: [quantity: number, more?: object][]) => {
    const request = await serve([5000, 300, 0, 0])
    const items = JSON.stringify(
      parts.map(([quantity, more]) => part(request, quantity, { is_confirmed: true, ...more })),
    )
    await made(repair(request.id, { items }))
    await made(owner.post(`${requests}/repair/${request.id}/order-parts`))
    await made(owner.post(`${requests}/repair/${request.id}/receive-parts`))
    return request.id
  }
  // 3 + 17 make 20 cartridges. The note is kept because its cost is corrected further down.
  const opening = await stock(17)
  // The first repair takes 3 charged and 1 free, the second takes 2, so 14 of the 20 remain.
  const [first, second] = [await handOut([3], [1, { confirmation_type: 'free' }]), await handOut([2])]
  // What a customer can still be billed for, as pairs of service order and quantity. An
  // `invoice_id` of 0 stands for no invoice in particular.
  const toBill = async (id = 0) =>
    (await made(owner.get(`modules/invoices/parts-to-bill?customer_id=${lotus.id}&invoice_id=${id}`))).map(
      ({ service_order_id, quantity }: any) => [service_order_id, quantity],
    )
  const left = async () => [await inventory(), ...(await toBill())]
  // The newer repair comes first, and the free part is not offered.
  expect(await left()).toEqual([14, [second, 2], [first, 3]])

  // Three cases meet in `service_order_id`: an id bills a part of that repair, undefined leaves
  // the choice to the server, and null takes the item from the stock.
  const line = (quantity: number, service_order_id?: number | null) => ({
    item_id: toner.id,
    quantity,
    currency_price: 900,
    service_order_id,
  })
  const moved = { invoiceable_id: lotus.id, warehouse_id: warehouse.id, validate_wsm_stock: true, is_draft: false }
  // Creates an invoice, or changes the one whose id is given. `more` comes last, so it can replace
  // the customer, warehouse or draft state.
  const write = (items: object[], more: object = {}, id?: number) =>
    owner.post(id ? `${invoices}/${id}` : invoices, { ...moved, items, ...more })
  const refused = async (...asked: Parameters<typeof write>) => (await write(...asked)).body.errors
  // Who says nothing bills the parts, also if he types them into the published invoice for the labour.
  const labour = await made(write([{ item_id: null, name: 'Labour', quantity: 1, currency_price: 500 }]))
  await made(write([...labour.items, line(1), line(3)], {}, labour.id))
  // Four parts are billed, the oldest first: 3 of the first repair and 1 of the second. The stock
  // stays at 14, because they had left already.
  expect(await left()).toEqual([14, [second, 1]])
  // One part is left to bill but two are asked for. The refusal tells how many there are.
  expect(await refused([line(2)])).toEqual({ 'items.0.service_order_id': [expect.stringContaining(': 1')] })
  // Palm has no repairs, so its line takes a cartridge from the stock.
  const ofOther = await made(write([line(1)], { invoiceable_id: palm.id }))
  expect(await left()).toEqual([13, [second, 1]])
  // Canceling both brings the cartridge back and opens the parts, so the next steps start from 14
  // again.
  for (const { id } of [labour, ofOther]) await made(owner.delete(`${invoices}/${id}`))
  const sold = {
    customer_id: lotus.id,
    payment_type: 'cash',
    items: [{ ...line(1), itemizable_type: modelClass.item, itemizable_id: toner.id }],
  }
  const order = await made(owner.post('modules/common/resources/sales-orders', sold))
  // For an invoice of a sales order, a line that says nothing means the ordered goods. One leaves
  // the stock, and the parts of the repairs stay open.
  await made(write([line(1)], { sales_order_id: order.id }))
  expect(await left()).toEqual([13, [second, 2], [first, 3]])
  // Parts that the invoice of an order bills do not leave for the order, too.
  const ofParts = await made(owner.post('modules/common/resources/sales-orders', sold))
  const partsOnly = await made(write([line(1, first)], { sales_order_id: ofParts.id }))
  expect(await made(owner.get(`modules/wsm/open-goods?sales_order_id=${ofParts.id}`))).toEqual([])
  await made(owner.delete(`${invoices}/${partsOnly.id}`))
  // What else was ordered, and is billed by an amount, still leaves.
  const [ordered] = sold.items
  const agreed = { name: 'As agreed', quantity: 1, currency_price: 8000 }
  // In the first case the part covers the toner and the printer stays open. In the second it
  // covers 1 of 3 ordered cartridges, and 2 stay open.
  for (const [items, open] of [
    [[ordered, { ...ordered, itemizable_id: printer.id }], { item_id: printer.id, quantity: 1 }],
    [[{ ...ordered, quantity: 3 }], { item_id: toner.id, quantity: 2 }],
  ] as const) {
    const { id } = await made(owner.post('modules/common/resources/sales-orders', { ...sold, items }))
    const besideParts = await made(write([agreed, line(1, first)], { sales_order_id: id }))
    expect(await made(owner.get(`modules/wsm/open-goods?sales_order_id=${id}`))).toEqual([open])
    await made(owner.delete(`${invoices}/${besideParts.id}`))
  }
  // Four refusals: more than the repair has, too much when two lines are added up, a line without
  // an item, and a repair of another customer.
  for (const [items, more] of [
    [[line(4, first)], {}],
    [[line(2, first), line(2, first)], {}],
    [[{ ...line(1, first), item_id: null, name: 'Work' }], {}],
    [[line(1, first)], { invoiceable_id: palm.id }],
  ] as [object[], object][])
    expect(Object.keys(await refused(items, more))).toEqual([expect.stringContaining('service_order_id')])

  // A part of one repair, all of the other, and one from the stock, at what each was worth as it left.
  const dear = {
    type: 'receiving_note',
    warehouse_id: warehouse.id,
    items: [{ id: toner.id, quantity: 13, custom_cost: 1280 }],
  }
  // 13 cartridges at 640 and 13 at 1280 make an average of 960.
  await made(owner.post(notes, dear))
  const bill = await made(write([line(2, first), line(2, second), line(1, null)]))
  // Parts of repairs keep the 640 at which they left. The line from the stock costs the present
  // average of 960.
  expect(bill.items.map(({ cost, processed_quantity }: any) => [cost, processed_quantity])).toEqual([
    [640, 2],
    [640, 2],
    [960, 1],
  ])
  // 25 cartridges at 960 are worth 24000, which is 37.5 times 640.
  expect(await left()).toEqual([37.5, [first, 1]])
  // A cost that is corrected later reaches them, too.
  const costed = async (custom_cost: number) => {
    await made(owner.put(`${notes}/${opening.id}`, { items: [{ id: toner.id, quantity: 17, custom_cost }] }))
    return (await made(owner.get(`${invoices}/${bill.id}`))).items[0].cost
  }
  // With 1640 the opening stock averages (3 × 640 + 17 × 1640) / 20 = 1490, and the parts on the
  // invoice follow. The second call restores the old cost for the steps after it.
  expect([await costed(1640), await costed(640)]).toEqual([1490, 640])
  const [{ id: note }] = await made(owner.get(`${notes}?reference_id=${first}`))
  // The note that handed out the parts has to stay while an invoice bills them.
  expect((await owner.delete(`${notes}/${note}`)).status).toBe(409)

  // Lines are taken off it, changed and added again, also by who sends no ids.
  const [, other, own] = bill.items
  await made(write([other, own], {}, bill.id))
  // Leaving out the line of the first repair frees its parts. The stock does not move, as they are
  // still out.
  expect(await left()).toEqual([37.5, [first, 3]])
  await made(write([{ ...other, quantity: 1 }, own, line(3, first)], {}, bill.id))
  // All three of the first repair are billed now, and one of the second is free because its line
  // went down to 1.
  expect(await left()).toEqual([37.5, [second, 1]])

  // What comes back was worth what it left at, and is not billed again. A canceled invoice opens its parts.
  const back = await made(write([line(3)], { type: 'bounce_invoice', reference_id: bill.id }))
  // The three that came back are not offered again. The open one is that of the line reduced
  // before.
  expect(await toBill()).toEqual([[second, 1]])
  await made(owner.delete(`${invoices}/${back.id}`))
  await made(owner.delete(`${invoices}/${bill.id}`))
  // All 26 cartridges are back at an average of 960, which is 39 times 640, and the parts of both
  // repairs are open.
  expect(await left()).toEqual([39, [second, 2], [first, 3]])

  // What was never delivered does not come back in place of a repair's part. That does, also if nobody names its line.
  const waiting = await made(write([line(2, second), line(2, null)], { warehouse_id: null, validate_wsm_stock: false }))
  const giveBack = (quantity: number, sale_line_id?: number) =>
    made(write([{ ...line(quantity), sale_line_id }], { type: 'bounce_invoice', reference_id: waiting.id }))
  await giveBack(1, waiting.items[1].id)
  // The returned line is the undelivered one, so no goods come back and the stock stays at 39.
  expect(await inventory()).toBe(39)
  await giveBack(3)
  // Of the three, one is the rest of what was not delivered. The other two are the parts, worth
  // 640 each, which takes 39 to 41.
  expect(await inventory()).toBe(41)
  await expectSoundBooks(here)
})

test('a part that was faulty is billed when its replacement is free, and one that was not needed is not', async () => {
  const { here, owner, lotus, toner, serve, repair, part, stock, warehouse } = await workshop()
  await stock(7)
  const request = await serve([5000, 300, 0, 0])
  // Unlike the helper in the test before, this one works on a single service order, so later parts
  // join those already received.
  const handOut = async (...parts: object[]) => {
    await made(repair(request.id, { items: JSON.stringify(parts) }))
    await made(owner.post(`${requests}/repair/${request.id}/order-parts`))
    await made(owner.post(`${requests}/repair/${request.id}/receive-parts`))
  }
  const [charged, free] = ['charged', 'free'].map(confirmation_type => ({ is_confirmed: true, confirmation_type }))
  // Brings one cartridge back with a refund note, tied to the note that the list names last, and
  // returns the quantities that can still be billed.
  const comesBack = async () => {
    const [{ id: related_id }] = (await made(owner.get(`${notes}?reference_id=${request.id}`))).toReversed()
    const items = [{ id: toner.id, quantity: 1 }]
    await made(owner.post(notes, { type: 'refund_note', warehouse_id: warehouse.id, related_id, items }))
    return (await made(owner.get(`modules/invoices/parts-to-bill?customer_id=${lotus.id}`))).map(
      ({ quantity }: any) => quantity,
    )
  }
  await handOut(part(request, 3, charged), part(request, 1, free))
  // Three were charged and one of them is back, so two remain to be billed.
  expect(await comesBack()).toEqual([2])
  await handOut(part(request, 1, free))
  // Still two: 3 charged, less the 2 that came back, plus 1 because the free replacement leaves
  // the faulty one to be paid.
  expect(await comesBack()).toEqual([2])
  await expectSoundBooks(here)
})

test('a service order is due as planned, else as soon as its contract has promised', async () => {
  const { here, owner, contract, serve } = await workshop()
  await made(owner.put(`${path}/service-contracts/${contract.id}`, { response_time: 2, response_unit: 'days' }))
  const promised = await serve([0, 0, 0, 0])
  // A visit planned for 48 hours ago. The planned date takes precedence over the two days that the
  // contract promises.
  const planned = await serve([0, 0, 0, 0], { visit_date: new Date(Date.now() - 48 * 3_600_000) })
  const [scheduled, delayed] = [
    await made(owner.get(`${requests}/scheduled-requests`)),
    await made(owner.get(`${requests}/delayed-requests`)),
  ]
  // Two days after the order was created, since it has no planned visit.
  const due = new Date(new Date(promised.created_at).getTime() + 48 * 3_600_000).toISOString()
  // The two lists do not overlap: the promised order lies ahead, the planned one is overdue.
  expect(scheduled).toMatchObject([{ id: promised.id, date: due, title: 'Lotus' }])
  expect(delayed).toMatchObject([{ id: planned.id, date: planned.visit_date }])

  const mistyped = { response_time: 999_999_999 }
  expect((await owner.put(`${path}/service-contracts/${contract.id}`, mistyped)).body.errors).toHaveProperty(
    'response_time',
  )
  // Contracts that were stored before this rule must not hide other orders.
  await asOwner(here, ({ db }) => db.update(serviceContracts).set(mistyped))
  // Each of these has to answer although the due date of such a contract would be absurdly far
  // away.
  for (const list of [`${requests}/scheduled-requests`, `${requests}/delayed-requests`, `${path}/reports/dashboard`])
    expect((await owner.get(list)).status, list).toBe(200)
})

test('a technician without the rights neither confirms, prices nor assigns, and finds only what he serves', async () => {
  const { here, lotus, contract, serve, repair, part, read } = await workshop()
  const hire = (...keys: PermissionKey[]) => here.member({ apps: ['afs'], keys })
  const technician = await hire('afs_services_repairs')
  const clerk = await hire('afs_services_modify')
  await serve([0, 0, 0, 0])
  // The order exists, but it is not assigned to him, so his list is empty.
  expect((await technician.get(requests)).body.data).toEqual([])
  const mine = await serve([0, 0, 0, 0], { representative_id: technician.id })
  expect((await technician.get(requests)).body.data.map(({ id }: any) => id)).toEqual([mine.id])

  // What a form might send without the right to it: a price of 1, a confirmation, and the part for
  // free.
  const line = { price: 1, is_confirmed: true, confirmation_type: 'free' }
  const saved = await made(repair(mine.id, { items: JSON.stringify([part(mine, 2, line)]) }, technician))
  // The price is the item's own 700, and the part waits for somebody who may confirm it.
  expect(saved.items).toMatchObject([{ price: 700, is_confirmed: false, confirm_member_id: null }])
  const auditor = await hire('afs_services_view', 'afs_services_repair_spare_items_confirm')
  const sent = { ...saved.items[0], ...line, quantity: 1 }
  // The auditor may confirm parts and nothing more. The labor cost and the lower quantity he sends
  // are ignored, while the confirmation and its price of 0 are taken.
  const confirmed = await made(repair(mine.id, { labor_cost: 90, items: JSON.stringify([sent]) }, auditor))
  expect(confirmed).toMatchObject({ labor_cost: saved.labor_cost, repair_type: saved.repair_type })
  expect(confirmed.items).toMatchObject([{ price: 0, quantity: 2, is_confirmed: true, confirm_member_id: auditor.id }])
  const kept = await made(repair(mine.id, { items: '[]' }, technician))
  // An empty list from the technician does not remove a part that has been confirmed.
  expect(kept.items).toMatchObject([{ price: 0, quantity: 2, is_confirmed: true }])
  expect((await technician.put(`${requests}/${mine.id}/repaired`, { repaired: true })).status).toBe(403)

  // If the caller may not assign technicians, the last technician of the contract is taken.
  const taken = await made(
    clerk.post(requests, { serviceable_id: lotus.id, contract_id: contract.id, representative_id: clerk.id }),
  )
  expect(taken.representative_id).toBe(technician.id)
  // Whoever takes service orders may read the contract although others look after it, but the
  // change below needs a right of its own.
  expect((await read(contract.id, clerk)).id).toBe(contract.id)
  expect((await clerk.put(`${path}/service-contracts/${contract.id}`, { visits_count: 3 })).status).toBe(403)
})

test('a repair that was opened before the office added a part drops none', async () => {
  const { owner, serve, repair, part } = await workshop()
  const order = await serve([0, 0, 0, 0])
  // The version that the form received on opening. It has to be sent back with the save.
  const opened = async () => (await made(owner.get(`${requests}/repair/${order.id}`))).version
  const save = async (version: string, ...parts: object[]) =>
    (await repair(order.id, { version, items: JSON.stringify(parts) })).status
  const first = await opened()
  // The first save makes the version old, so the empty list that comes second with the same one is
  // refused and removes nothing.
  expect([await save(first, part(order, 1)), await save(first)]).toEqual([200, 409])
  const second = await opened()
  expect([await save(second, part(order, 1), part(order, 2)), await save(second, part(order, 1))]).toEqual([200, 409])
  // Two parts, not three: the accepted save replaced the earlier list, which held a single
  // unconfirmed part.
  expect((await made(owner.get(`${requests}/repair/${order.id}`))).items).toHaveLength(2)
})

test('each part tells what its counter showed when it was last changed in its unit', async () => {
  const { serve, repair, part, printer } = await workshop()
  const first = await serve([1000, 50, 2000, 80])
  // Toner is changed in both units, at the readings of the first order.
  const changed = [part(first, 1, { is_confirmed: true }), part(first, 1, { unit_code: 'A-2', is_confirmed: true })]
  await made(repair(first.id, { items: JSON.stringify(changed) }))
  const second = await serve([3000, 90, 5000, 200])
  const cases = [{}, { prefix: 'B' }, { unit_code: 'A-2', prefix: 'B' }, { item_id: printer.id }, { unit_code: null }]
  const parts = cases.map(more => part(second, 1, more))
  const { items } = await made(repair(second.id, { items: JSON.stringify(parts) }))
  // The values are those of the first order, not of the second. In A-1 that is 50 in color, or
  // 1000 with the prefix of black, and in A-2 it is 2000. A part of another item or without a unit
  // has no earlier change and gets 0.
  expect(items.map((line: any) => line.pervious_consumption_amount)).toEqual([50, 1000, 2000, 0, 0])
})

test('a service order that is saved again and again in its form stays under its contract', async () => {
  const { owner, contract, serve } = await workshop()
  let order = await serve([0, 0, 0, 0])
  // Each round sends back the contract from the previous answer. If an answer left it out, the
  // next save would send null and detach the order.
  for (const type of ['installation', 'repair'])
    order = await made(owner.put(`${requests}/${order.id}`, { type, contract_id: order.contract?.id ?? null }))
  expect(order).toMatchObject({ contract_id: contract.id, warranty_type: 'contract' })
})

test('a device that was brought to the service center in the end needs no visit', async () => {
  const shop = await workshop()
  const { owner, repair } = shop
  const march = await quarter(shop)
  await made(repair(march.id, { repair_type: 'client_visit', location_coords: '30.05,31.25' }))
  await made(owner.put(`${requests}/${march.id}`, { location_type: 'at_center' }))
  const { data } = (await owner.get(`${requests}/repair/${march.id}`)).body
  // Moving the order to the center overrides the visit that the repair had stored, and its
  // distance goes too.
  expect(data).toMatchObject({ repair_type: 'at_center', distance: null })
})

test('reports tell what a client is worth after the parts that his devices got', async () => {
  const shop = await workshop()
  const { owner, lotus, contract, toner, printer, charge, repair, part } = shop
  const march = await quarter(shop)
  await made(charge())
  const visit = { repair_type: 'client_visit', location_coords: '30.05,31.25', labor_cost: 90, repaired_at: new Date() }
  const items = JSON.stringify([part(march, 2, { is_confirmed: true })])
  // The two places differ by 0.01 degrees of longitude, which at 30 degrees north is about 0.963
  // kilometers.
  expect((await made(repair(march.id, { ...visit, items }))).distance).toBeCloseTo(0.963, 2)
  await made(owner.post(`${requests}/repair/${march.id}/order-parts`))
  await made(owner.post(`${requests}/repair/${march.id}/receive-parts`))

  const report = async (name: string, by: Caller = owner) => (await by.get(`${path}/reports/${name}`)).body
  // The contract invoice of 2938.2 and two cartridges at 640.
  const cost = { total_sales: 2938.2, total_cost: 1280 }
  // Client, contract, device and part of a name are different ways to the same row.
  for (const query of ['', `&contract_id=${contract.id}`, `&item_id=${printer.id}`, '&customer_name=lot']) {
    const { salesInvoices, salesMaintenanceInvoices } = await report(`client-sales?page=1${query}`)
    // The contract invoice counts as maintenance, so the ordinary sales of the client are 0 here.
    expect(salesInvoices, query).toMatchObject({
      total: 1,
      data: [{ client_id: lotus.id, total_sales: 0, total_cost: 0 }],
    })
    expect(salesMaintenanceInvoices[lotus.id], query).toEqual(cost)
  }
  // The item filter means the device that was serviced. Toner was a part, so the repair does not
  // appear under it.
  expect((await report(`client-sales?item_id=${toner.id}`)).salesMaintenanceInvoices[lotus.id]?.total_cost ?? 0).toBe(0)

  // The contract began in January 2026 and has no end.
  const inForce = async (month: string) =>
    (await report(`contracts?date_range[]=${month}-01&date_range[]=${month}-28`)).contracts.total
  expect([await inForce('2025-12'), await inForce('2026-02')]).toEqual([0, 1])
  const { contracts, repairItemsCosts, payments } = await report(
    'contracts?date_range[]=2020-01-01&date_range[]=2099-01-01',
  )
  expect(contracts.data).toMatchObject([{ id: contract.id, services_count: 3, visit_services_count: 1 }])
  expect(repairItemsCosts[contract.id].total_amount).toBe(1280)
  // Nothing has been paid, so the whole invoice is pending.
  expect(payments.map(({ state, total_amount }: any) => [state, total_amount])).toEqual([
    ['completed', 0],
    ['pending', 2938.2],
  ])
  // Three orders, of which one has a repair. The other two have no technician yet, which gives the
  // statuses 1 and 2.
  expect(await report('dashboard')).toMatchObject({
    totalContracts: 1,
    totalRequests: 3,
    repairCosts: { laborCost: 90, sparePartsCost: 1280 },
    repairStatuses: [
      { statusName: 'marked_as_unrepaired', total: 1 },
      { statusName: 'unassigned', total: 2 },
    ],
    visitTypes: [{ visit_type: 'repair', total: 1 }],
    repairsDates: [{ total: 1 }],
  })
  // The device is found although its code is given in lower case, and all three orders of the
  // quarter mention it.
  for (const name of ['client_history', 'device_history', 'tech_history'])
    expect((await report(`${name}?device_code=a-1`)).total, name).toBe(3)

  // Members without the right to see others' reports find nothing of theirs.
  const clerk = await shop.here.member({ apps: ['afs'], keys: ['afs_view_reports'] })
  for (const name of ['client_history', 'repair-distance', 'spare-items'])
    expect((await report(name, clerk)).total).toBe(0)
  expect((await report('client-sales', clerk)).salesInvoices.data).toEqual([])

  // The member who looks after the contract gets its income and costs, even if others have entered them.
  await made(owner.put(`${path}/service-contracts/${contract.id}`, { representative_id: clerk.id }))
  // The contract and the order each have a representative, and the report needs both: sales come
  // through one, repair costs through the other.
  await made(owner.put(`${requests}/${march.id}`, { representative_id: clerk.id }))
  expect((await report('client-sales', clerk)).salesMaintenanceInvoices[lotus.id]).toEqual(cost)

  // An invoice that bills the parts adds no cost to that of the repair, unless that is not in the report.
  const parts = [{ item_id: toner.id, quantity: 2, currency_price: 900 }]
  await made(owner.post(invoices, { invoiceable_id: lotus.id, is_draft: false, items: parts }))
  const sold = async (query: string) => (await report(`client-sales?${query}`)).salesInvoices.data
  // 2 × 900 are sold. The 1280 are already counted with the repair.
  expect(await sold('')).toMatchObject([{ total_sales: 1800, total_cost: 0 }])
  // Filtered by toner the repair is not in the report, so here the invoice carries the cost
  // itself.
  expect(await sold(`item_id=${toner.id}`)).toMatchObject([{ total_sales: 1800, total_cost: 1280 }])
})

test('rows of a spreadsheet that follow each other with one customer and the same terms are one contract', async () => {
  const { owner } = await workshop()
  const contracts = `${path}/service-contracts`
  const head = ['Customer', 'Item', 'Coverage Start', 'Contract Type', 'Serial Numbers', 'Cost']
  // A name that matches no item refuses the upload.
  const wrong = await owner.post(
    `${contracts}/import`,
    await upload([head, ['Lotus', 'No such item', '2026-02-01', '', '', 1]]),
  )
  expect(wrong.status).toBe(422)
  // The first two rows differ just in the case of customer and type, and become one contract with
  // two devices. The third begins on another day and becomes a contract of its own. Items are
  // found by code or by name.
  const rows = [
    ['Palm', 'PRN', '2026-02-01', 'Warranty', 'B-1, B-2', 100],
    ['palm', 'Toner', '2026-02-01', 'warranty', '', 20],
    ['Palm', 'PRN', '2026-03-01', 'Warranty', 'B-3', 100],
  ]
  expect((await owner.post(`${contracts}/import`, await upload([head, ...rows]))).status).toBe(200)
  // The newest contract comes first, so the one from March precedes that from February.
  const [march, february] = (await owner.get(contracts)).body.data
  expect([march.devices.length, february.type]).toEqual([1, 'warranty'])
  expect(february.devices).toMatchObject([{ device_unit_codes: ['B-1', 'B-2'], cost: 100 }, { cost: 20 }])

  // A second device like one that is already there, from another day on.
  const further = ['Palm', 'Toner', '2026-03-15', 'Warranty', '', 20]
  await made(owner.post(`${contracts}/import`, await upload([head, further])))
  // It is the same one if its serial number or its last day is added later.
  const later = ['Palm', 'Toner', '2026-03-15', 'Warranty', 'T-1', 20, '2027-03-14']
  // Customer, item and start match the row imported just before. Taking it would create the same
  // device a second time.
  expect((await owner.post(`${contracts}/import`, await upload([[...head, 'Coverage End'], later]))).status).toBe(422)

  const terms = [
    [...head, 'Cost Type', 'Invoicing Period'],
    ['Palm', 'PRN', '2026-04-01', '', '', 450, 'Monthly Cost', 'Quarterly'],
    ['Palm', 'Toner', '2026-04-01', '', '', 12000, 'Full Cost', 'Monthly'],
  ]
  // Customer and day are the same, but cost type and period differ, so these rows make two
  // contracts.
  await made(owner.post(`${contracts}/import`, await upload(terms)))
  expect((await owner.get(contracts)).body.data.slice(0, 2)).toMatchObject([
    { amount_type: 'full', invoicing_period: 'monthly', devices: [{ cost: 12000 }] },
    { amount_type: 'monthly', invoicing_period: 'quarter', devices: [{ cost: 450 }] },
  ])
})

test('each month of a contract is charged once and its full price once, besides the pages beyond the allowance', async () => {
  const { owner, contract, charge, pay, prefill, read, serve } = await workshop()
  const change = (values: object) => made(owner.put(`${path}/service-contracts/${contract.id}`, values))
  // Invoices what is open, pays it so that the next invoice is allowed, and returns the total.
  const charged = async () => {
    const { id, total } = await made(charge())
    await pay(id, total)
    return total
  }
  // Filled in under the original terms and kept until they have been charged in another way.
  const begun = await prefill()
  // Cover for a single month, invoiced monthly, so there is exactly one period to charge: 2 × 450
  // = 900.
  const december = { coverage_starts_at: '2026-12-01', coverage_ends_at: '2026-12-31', invoicing_period: 'monthly' }
  await change(december)
  // An invoice counts for what it charges after its changes.
  const { id, items } = await made(charge())
  // Changes the invoice and returns how many months count as charged. It is undefined when no
  // period is open any more.
  const months = async (changed: object) => {
    await made(owner.post(`${invoices}/${id}`, changed))
    return (await read()).open_period?.charged_months
  }
  // With a line for a visit the invoice no longer charges the month, so 0 are charged. A change of
  // the order number leaves that as it is. Putting the old lines back charges the month and closes
  // the last open period.
  expect([
    await months({ items: [{ name: 'Visit', quantity: 1, currency_price: 900 }] }),
    await months({ po: '7' }),
    await months({ items }),
  ]).toEqual([0, 0, undefined])
  await pay(id, 900)
  expect((await prefill()).items).toEqual([])
  // A form that was opened before does not charge it again.
  expect((await owner.post(invoices, begun)).status).toBe(409)

  await change({ coverage_ends_at: '2027-01-31' })
  // The extended cover adds January, one more month at 900.
  expect(await charged()).toBe(900)
  await change({ amount_type: 'full' })
  await serve([5000, 300, 0, 0], { type: 'installation' })
  await serve([7200, 300, 0, 0])
  // 7200 - 5000 = 2200 pages, less 1200 for the month, are 1000 at 0.35. The price of the printers
  // is not offered again, as the periods have been charged.
  expect((await prefill()).items.map(({ name, price }) => [name, price])).toEqual([
    ['Printer (Extra cost of Black)', 350],
  ])
  // Whatever the line is called, it charges pages and no period.
  const ofPages = await prefill()
  // The name is changed to that of the ordinary price line, so the server cannot tell by it what
  // the line is for.
  ofPages.items[0].name = 'Printer'
  const last = await made(owner.post(invoices, ofPages))
  expect(last.total).toBe(350)
  // Saving the invoice again with its own lines must pass as well.
  await made(owner.post(`${invoices}/${last.id}`, { items: last.items }))
})

test('a price that was invoiced anew after its return cannot be charged by the first invoice too', async () => {
  const { here, owner, contract, charge, pay, giveBack, read } = await workshop()
  await made(owner.put(`${path}/service-contracts/${contract.id}`, { amount_type: 'full' }))
  const first = await made(charge())
  await pay(first.id, first.total)
  const slip = await made(giveBack(first))
  // Nothing has been charged since this return, so it can still be undone, and the first invoice
  // counts again.
  expect((await owner.delete(`${invoices}/${slip.id}`)).status).toBe(200)
  const back = await made(giveBack(first))
  const second = await made(charge())
  expect(second.total).toBe(first.total)
  // Undoing the return now would let the first and the second invoice both charge the full price.
  expect((await owner.delete(`${invoices}/${back.id}`)).status).toBe(409)
  await pay(second.id, second.total)
  const last = await made(giveBack(second))
  // The second has been returned in the meantime, so the first may count again.
  expect((await owner.delete(`${invoices}/${back.id}`)).status).toBe(200)
  // Nor by the second one, now that the first counts again.
  expect((await owner.delete(`${invoices}/${last.id}`)).status).toBe(409)

  // A month that came back is the next to be charged, also when a later one has been charged already.
  const monthly = { amount_type: 'monthly', invoicing_period: 'monthly' }
  await made(owner.put(`${path}/service-contracts/${contract.id}`, monthly))
  await made(charge())
  // The first invoice stands for January and the new one for February, so March is next.
  expect((await read()).open_period).toMatchObject({ starts_at: '2026-03-01' })
  await made(giveBack(first))
  expect((await read()).open_period).toMatchObject({ starts_at: '2026-01-01' })
  // So it is for what older versions have stored.
  await asOwner(here, ({ db }) => db.update(invoiceTable).set({ service_from: 0 }))
  await asOwner(here, placeOlderPeriods)
  expect((await read()).open_period).toMatchObject({ starts_at: '2026-01-01' })
})

test('a reading below the last one is a slip or that of a new counter, which begins anew', async () => {
  const { owner, devices, serve, prefill, contract, lotus } = await workshop()
  const first = await serve([5000, 300, 0, 0], { type: 'installation' })
  await serve([11_000, 300, 0, 0])
  const raised = await owner.put(`${requests}/${first.id}`, { devices: devices([50_000, 300, 0, 0]) })
  // A reading cannot be raised above a later one, and the message names that later reading, 11000.
  expect(raised.body.errors).toEqual({ 'devices.0.consumption_costs.0.amount': [expect.stringContaining('11000')] })
  const order = { serviceable_id: lotus.id, contract_id: contract.id }
  const shown = devices([1200, 300, 0, 0])
  // Without the flag, 1200 after 11,000 is taken for a slip.
  const refused = await owner.post(requests, { ...order, devices: shown })
  expect(refused.body.errors).toEqual({ 'devices.0.consumption_costs.0.amount': [expect.stringContaining('11000')] })
  // The flag starts a new series at 1200, and the next reading counts from there.
  Object.assign(shown[0].consumption_costs[0], { is_new_counter: true })
  await made(owner.post(requests, { ...order, devices: shown }))
  await serve([2200, 300, 0, 0])
  const { items } = await prefill()
  // 6,000 and 1,000 pages, less the 3,600 of the quarter.
  expect(items.find(({ name }) => name.includes('Black'))?.price).toBe(1190)
})

test('a contract whose cover begins later makes no repair free', async () => {
  const { owner, contract, serve, repair, part } = await workshop()
  // Forty days ahead, as a plain date. 864e5 is the number of milliseconds in a day.
  const soon = new Date(Date.now() + 40 * 864e5).toISOString().slice(0, 10)
  await made(owner.put(`${path}/service-contracts/${contract.id}`, { coverage_starts_at: soon }))
  const order = await serve([0, 0, 0, 0])
  // The order belongs to the contract, yet the cover has not begun, so it is treated as having no
  // warranty.
  expect(order.warranty_type).toBe('no_warranty')
  const free = part(order, 1, { is_confirmed: true, confirmation_type: 'free' })
  // A free part is refused for the same reason.
  expect((await repair(order.id, { items: JSON.stringify([free]) })).status).toBe(409)
})
