/*
 * Runs the purchase endpoints from end to end: documents, receiving notes, payments and
 * settlements are sent as a client would send them, then judged by the answers and by the trial
 * balance. Each test starts from its own purchasing(), whose helpers build lines and documents and
 * receive or pay them. In the balances a debit is positive and a credit negative, so a debt to the
 * supplier shows below zero, and accounts that come to nothing are absent. Many tests close with
 * expectSoundBooks on the data they leave behind.
 */
import { modelClass } from '@contract/models'
import { sumMoney } from '@contract/money'
import { invoiceForPart, linesToReceive } from '@contract/purchases'
import { sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { asOwner } from '../../core/callers'
import { expectSoundBooks, rowsOf, trialBalance } from '../../testing/books'
import { purchasing } from '../../testing/purchases'
import { setReceiptCosts } from '../stock'

const invoices = 'modules/pms/invoices'
const orders = 'modules/pms/purchase-orders'
const returns = 'modules/pms/bounce-invoices'
const requests = 'modules/pms/requests'
const notes = 'modules/wsm/transactions'

const ofNote = ({ id }: { id: number }) => ({ reference_type: modelClass.wsmTransaction, reference_id: String(id) })

test('the server works out an invoice itself, and books it only while it is published', async () => {
  const { here, owner, send, document, line } = await purchasing()
  // The number 9, the total of 1, the 50 paid and the canceled flag are sent in order to be
  // ignored; the expectations below look for the server's own values.
  const invoice = await send(invoices, {
    ...document([line(10, 10, { discount_value: 10, percentage_tax: true, tax_value: 14 })]),
    currency: 'USD',
    currency_rate: 50,
    discount_value: 5,
    shipping_cost: 3,
    other_cost: 2,
    extra_tax: 'services',
    is_draft: true,
    id: 77_777,
    display_id: 9,
    total: 1,
    paid_amount: 50,
    paid_status: 'paid',
    canceled: true,
  })
  // 10 x 10 less 10 is 90, and less 5 is 85. The tax of 14 % on the line's 90 is 12.6, the extra
  // tax is 2.55, and costs of 3 and 2 bring it to 105.15, or 5257.5 at a rate of 50.
  expect(invoice).toMatchObject({ display_id: 1, total: 105.15, currency_total: 5257.5, canceled: false })
  // If the number is written with its branch, as in lists and prints, exactly one document is found.
  const found = async (search: string) =>
    (await owner.get(`${invoices}?search=${encodeURIComponent(search)}`)).body.data.length
  // The branch has to match as well as the number: number 1 under the next branch finds nothing.
  expect(await Promise.all([`#${invoice.branch_id}/1`, `${invoice.branch_id + 1}/1`].map(found))).toEqual([1, 0])
  expect(invoice).toMatchObject({ paid_amount: 0, paid_status: 'unpaid', wsm_transaction_count: 0 })
  expect(invoice.items).toMatchObject([{ name: 'Lamp', taxed_price: 10.26, processed_quantity: 0 }])
  expect(await trialBalance(here)).toEqual({})

  const published = await owner.put(`${invoices}/${invoice.id}`, { is_draft: false })
  expect(published.body.message).toContain('receiving note')
  // At the rate of 50, purchases hold the 85 for goods and the 5 for costs, vatIn the 12.6 and
  // taxPrepaid the 2.55. Together they are what the supplier is owed.
  expect(await trialBalance(here)).toEqual({ purchases: 4500, vatIn: 630, taxPrepaid: 127.5, Supplier: -5257.5 })
  expect((await owner.get(`${invoices}/1?branched_id=true`)).body.data.id).toBe(invoice.id)
  // The draft took number 1 and kept it when it was published, so the form proposes 2.
  expect((await owner.get(`${invoices}/form`)).body.data).toEqual({ invoice_id: 2 })
  await expectSoundBooks(here)

  expect((await owner.delete(`${invoices}/${invoice.id}`)).body.data.canceled).toBe(true)
  expect(await trialBalance(here)).toEqual({})
})

test('an item that was ordered at two prices is worth both, in however many notes it comes', async () => {
  const { here, owner, send, document, line, receive } = await purchasing()
  const order = await send(orders, document([line(10, 10), line(10, 30)]))
  const received = async (quantity: number) => {
    await receive(quantity, order)
    return (await trialBalance(here)).inventory
  }
  // The first row is used up before the second: 5 at 10, then 5 at 10 with 5 at 30, then the last
  // 5 at 30. An average price of 20 would give 100, 300 and 400 instead.
  expect([await received(5), await received(10), await received(5)]).toEqual([50, 250, 400])

  // Only the dear ones have come yet, and then a program sends the lines without their ids.
  const draft = await send(orders, { ...document([line(10, 10), line(10, 30)]), is_draft: true })
  await receive(5, draft, undefined, draft.items[1].id)
  // The rows have changed places, so they must be matched by item and price. Matched by position,
  // the 5 dear pieces that have already come would end up on the cheap row.
  const { body } = await owner.put(`${orders}/${draft.id}`, { items: [line(10, 30), line(10, 10)] })
  expect(body.data.items.map(({ id }: { id: number }) => id)).toEqual([draft.items[1].id, draft.items[0].id])
  await receive(15, draft)
  // To the 400 of the first order come 150 for the 5 dear pieces, then 10 at 10 and the other 5 at
  // 30.
  expect((await trialBalance(here)).inventory).toBe(800)
  await expectSoundBooks(here)
})

test('an item on two rows, some of it free, is received and billed row by row', async () => {
  const { here, owner, send, document, line, warehouse } = await purchasing()
  const dates = ['2027-01-31', '2027-06-30']
  const order = await send(
    orders,
    document([line(100, 10, { expires_at: dates[0] }), line(10, 0, { expires_at: dates[1] })]),
  )
  const read = async () => (await owner.get(`${orders}/${order.id}`)).body.data
  const proposed = async () => linesToReceive<any>(await read(), 'EGP')
  const receive = (lines: Awaited<ReturnType<typeof proposed>>) =>
    send(notes, {
      type: 'receiving_note',
      warehouse_id: warehouse.id,
      reference_type: order.model_name,
      reference_id: order.id,
      items: lines.map(({ item, ...own }) => ({ ...own, id: item.id })),
    })
  // Bills a note from the order as it stands at that moment: invoiceForPart picks the lines and
  // terms for the goods of the note, and these are sent as an invoice that refers to it.
  const bill = async ({ items, ...note }: any) => {
    const goods = items.map(({ id, transaction }: any) => ({ ...transaction, item_id: id }))
    const part = invoiceForPart<any>(await read(), goods)
    const lines = part.items.map(({ line, terms }) => ({ item_id: line.item_id, ...terms }))
    return (await send(invoices, { ...document(lines), ...ofNote(note) })).total
  }

  // The free ones come first, together with some of the others.
  const [dear, free] = await proposed()
  // The 10 free pieces and 30 of the 100 come now. That leaves a single proposal of 70, which
  // keeps the expiry date of its own row.
  const first = await receive([{ ...dear, quantity: 30 }, free])
  const rest = await proposed()
  expect(rest).toMatchObject([{ source_line_id: order.items[0].id, quantity: 70, expires_at: dates[0] }])
  const second = await receive(rest)
  expect((await trialBalance(here)).inventory).toBe(1000)
  // The notes are billed in the reverse order of their arrival, so each has to find its own share:
  // 70 and 30 pieces at 10, with the free ones adding nothing.
  expect([await bill(second), await bill(first)]).toEqual([700, 300])

  // One row was not in the box, then it was found, and lost again: each stays worth what it was.
  const other = await send(orders, document([line(10, 10), line(10, 30)]))
  const both = linesToReceive<any>(other, 'EGP')
  const ofOther = { reference_type: other.model_name, reference_id: other.id }
  const items = both.map(({ item, ...own }) => ({ ...own, id: item.id, custom_cost: null }))
  const note = await send(notes, { type: 'receiving_note', warehouse_id: warehouse.id, ...ofOther, items })
  // The first order has left 1000 in the stock. The row at 30 alone adds 300, and both rows add
  // 400.
  for (const [rows, worth] of [
    [[items[1]], 1300],
    [items, 1400],
    [[items[1]], 1300],
  ]) {
    expect((await owner.put(`${notes}/${note.id}`, { items: rows })).status).toBe(200)
    expect((await trialBalance(here)).inventory).toBe(worth)
  }
  // Four of the dear pieces stay, so 4 x 30 comes on top of the 1000.
  expect((await owner.put(`${notes}/${note.id}/items/${items[1].id}/qty`, { qty: 4 })).status).toBe(200)
  expect((await trialBalance(here)).inventory).toBe(1120)
  await expectSoundBooks(here)
})

test('what cannot be right is refused at its field', async () => {
  const { owner, document, line } = await purchasing()
  // Each change is laid over a sound document of 10 x 10, so 101 is just above what can be taken
  // off or paid in advance. The line of 0.5 falls below the least subtotal of 1.
  const cases: [field: string, change: object][] = [
    ['currency_rate', { currency: 'USD', currency_rate: 0 }],
    ['subtotal', { items: [line(1, 0.5)] }],
    ['discount_value', { discount_value: 101 }],
    ['shipping_cost', { shipping_cost: -1 }],
    ['due_days', { due_days: -1 }],
    ['adv_payment_value', { percentage_adv_payment: true, adv_payment_value: 101 }],
    ['adv_payment_details', { adv_payment_details: { method: 'gold' } }],
    ['items.0.quantity', { items: [line(-1, 10)] }],
    ['items.0.discount_value', { items: [line(1, 10, { discount_value: 11 })] }],
    ['items.0.item_id', { items: [{ quantity: 1, price: 10 }] }],
  ]
  for (const [field, change] of cases) {
    const { body } = await owner.post(invoices, { ...document([line(10, 10)]), ...change })
    // A wrong value may cause errors at other fields as well, so the field only has to be among
    // them. Its name is passed along to show which case failed.
    expect(Object.keys(body.errors ?? {}), field).toContain(field)
  }
})

test('a canceled invoice is not paid, received, edited or settled; a paid or received one is not canceled', async () => {
  const { here, owner, send, document, line, receive, pay } = await purchasing()
  const invoice = () => send(invoices, document([line(10, 10)]))
  // They are created one after another, so their numbers are 1, 2 and 3. The payment filters
  // further down count on that.
  const [canceled, paid, received] = [await invoice(), await invoice(), await invoice()]
  await owner.delete(`${invoices}/${canceled.id}`)
  expect((await pay(canceled, 10)).status).toBe(409)
  await expect(receive(1, canceled)).rejects.toMatchObject({ status: 422 })
  expect((await owner.put(`${invoices}/${canceled.id}`, { notes: 'x' })).status).toBe(409)
  expect((await owner.post(`${invoices}/${canceled.id}/settlement`, { other_cost: 1 })).status).toBe(409)

  await pay(paid, 25)
  // 75 of the 100 is still due, so 76 is too much. Nor may the lines shrink to a total of 20 when
  // 25 has been paid.
  expect((await pay(paid, 76)).status).toBe(422)
  expect((await owner.put(`${invoices}/${paid.id}`, { items: [line(2, 10)] })).status).toBe(422)
  await receive(4, received)
  // Receiving 4 of the 10 is enough to lock the invoice, even against a remark.
  expect((await owner.put(`${invoices}/${received.id}`, { notes: 'x' })).status).toBe(409)
  for (const { id } of [paid, received]) expect((await owner.delete(`${invoices}/${id}`)).status).toBe(409)

  const listed = await owner.get(`${invoices}?paid_status=partly_paid&supplier=supp`)
  expect(listed.body.data).toMatchObject([{ id: paid.id, paid_amount: 25 }])
  const payments = (number: number) => owner.get(`modules/pms/suppliers/payments?invoice_id=${number}`)
  expect((await payments(2)).body.data).toMatchObject([{ amount: 25, payable: { supplier: { name: 'Supplier' } } }])
  expect((await payments(3)).body.data).toEqual([])
  await expectSoundBooks(here)
})

test('a paid advance becomes one payment at publishing', async () => {
  const { here, owner, send, document, line } = await purchasing()
  const advance = { percentage_adv_payment: true, adv_payment_value: 25, adv_payment_paid: true }
  // 25 % of 200 is 50, but a draft pays nothing yet.
  const { id, paid_amount } = await send(invoices, { ...document([line(10, 20)]), ...advance, is_draft: true })
  expect(paid_amount).toBe(0)
  await owner.put(`${invoices}/${id}`, { is_draft: false })
  await owner.put(`${invoices}/${id}`, { adv_payment_paid: false })
  // 25 % of the new total would be 100. The 50 paid at publishing stands instead, and switching
  // the advance off and on again adds no second payment.
  const { body } = await owner.put(`${invoices}/${id}`, { ...advance, items: [line(20, 20)] })
  expect(body.data).toMatchObject({ total: 400, adv_payment_amount: 50, paid_amount: 50 })

  // A corrected date is also that of the payment.
  await owner.put(`${invoices}/${id}`, { start_date: '2026-01-15' })
  const [payment] = (await owner.get('modules/general-finances/payments')).body.data
  expect(payment.paid_at).toMatch(/^2026-01-15/)

  // Once somebody has taken it back, only he pays it again.
  await owner.delete(`modules/general-finances/payments/${payment.id}`)
  // Going back to a draft and publishing again takes the same path that made the payment at first,
  // so this is where a deleted one could come back.
  for (const is_draft of [true, false]) await owner.put(`${invoices}/${id}`, { is_draft })
  expect((await owner.get(`${invoices}/${id}`)).body.data).toMatchObject({ paid_amount: 0, adv_payment_paid: false })
  await expectSoundBooks(here)
})

test('goods are received and billed once, also by two people at once', async () => {
  const { here, owner, send, document, line, receive, change, pay } = await purchasing()
  const order = await send(orders, { ...document([line(10, 10)]), shipping_cost: 20 })
  // Together the two would bring 12 of the 10 ordered, so one has to fail. With allSettled that
  // refusal does not end the test, and more would hold a second success.
  const tries = await Promise.allSettled([receive(6, order), receive(6, order)])
  const [note, ...more] = tries.flatMap(one => (one.status === 'fulfilled' ? [one.value] : []))
  expect(more).toEqual([])
  // Shipping is spread over the goods: 120 for 10 pieces makes 12 each, and 72 for 6. Purchases
  // carry the other side, as no invoice has come yet.
  expect(await trialBalance(here)).toEqual({ inventory: 72, purchases: -72 })

  const bill = (quantity: number) => owner.post(invoices, { ...document([line(quantity, 10)]), ...ofNote(note) })
  // The note brought 6 pieces, so 7 cannot be billed. Of the two bills for 6 that follow,
  // whichever is handled second finds nothing left.
  expect((await bill(7)).body.errors).toHaveProperty(['items.0.quantity'])
  const bills = await Promise.all([bill(6), bill(6)])
  expect(bills.map(({ status }) => status).sort()).toEqual([200, 422])
  const invoice = bills.find(({ status }) => status === 200)!.body.data
  expect(bills.map(({ body }) => body.message).join()).not.toContain('receiving note')
  expect(invoice).toMatchObject({
    reference_display_id: `${note.branch_id}/${note.display_id}`,
    items: [{ processed_quantity: 6 }],
  })
  // The goods of this invoice came with the note that it refers to, so it cannot bring in more. In
  // turn, the bill keeps the quantity of the note from being changed.
  await expect(receive(1, invoice)).rejects.toMatchObject({ status: 422 })
  await expect(change(note, 5)).rejects.toMatchObject({ status: 409 })

  // When the first goods of an order have arrived, the delivery can still be updated.
  expect((await owner.put(`${orders}/${order.id}`, { items: [line(20, 10)] })).status).toBe(409)
  await pay(invoice, 60)
  // The 60 paid on the invoice counts for the order through its note. The order's total is 120,
  // hence partly_paid.
  expect((await owner.put(`${orders}/${order.id}`, { stage: 'shipped' })).body.data).toMatchObject({
    stage: 'shipped',
    items_sum_quantity: 10,
    items_sum_processed_quantity: 6,
    wsm_transaction_count: 1,
    paid_amount: 60,
    paid_status: 'partly_paid',
  })

  const direct = await send(invoices, document([line(2, 10)]))
  // This note was received for an invoice that already bills its goods, so a second invoice may
  // not refer to it.
  const again = await owner.post(invoices, { ...document([line(2, 10)]), ...ofNote(await receive(2, direct)) })
  expect(again.body.errors).toHaveProperty('reference_id')
  await expectSoundBooks(here)
})

test('goods that came before their invoice was typed take it over, and do not come in twice', async () => {
  const { here, owner, supplier, send, document, line, receive } = await purchasing()
  const early = await receive(6, undefined, 7)
  const found = async () => {
    const { data } = (await owner.get(`${notes}?without_document=1&all_warehouses=1&target_id=${supplier.id}`)).body
    return data.map(({ id }: { id: number }) => id)
  }
  const invoice = await send(invoices, document([line(10, 10)]))
  expect(await found()).toEqual([early.id])
  const ofInvoice = { reference_type: invoice.model_name, reference_id: invoice.id }
  expect((await owner.put(`${notes}/${early.id}`, ofInvoice)).status).toBe(200)
  // The 6 pieces came at a cost of 7 each, which would be 42. Once linked, they are worth the
  // invoice's price of 10 each.
  expect([await found(), (await trialBalance(here)).inventory]).toEqual([[], 60])
  expect((await owner.get(`${invoices}/${invoice.id}`)).body.data.items).toMatchObject([{ processed_quantity: 6 }])
  // With 5 more, 11 of the 10 invoiced pieces would have come. The 4 received next fit exactly.
  expect((await owner.put(`${notes}/${(await receive(5)).id}`, ofInvoice)).status).toBe(422)
  await receive(4, invoice)
  await expectSoundBooks(here)
})

test('what came without a cost is worth what its invoice says, and the rest of the note what it came for', async () => {
  const { here, owner, supplier, warehouse, send, document, line } = await purchasing()
  const desk = await owner.create('modules/common/resources/items', { name: 'Desk' })
  const lamps = line(100, 9.5)
  // He may handle receiving notes, and sends no cost with the goods, so their worth has to come
  // from the invoice.
  const keeper = await here.member({ apps: ['wsm'], keys: ['wsm_modify_receiving_note_transactions'] })
  const goods = { type: 'receiving_note', state: 'completed', warehouse_id: warehouse.id, target_id: supplier.id }
  const note = await keeper.create(notes, { ...goods, items: [{ item_id: lamps.item_id, quantity: 100 }] })
  const { id } = await send(invoices, { ...document([lamps]), ...ofNote(note) })
  expect(await trialBalance(here)).toEqual({ inventory: 950, Supplier: -950 })

  // An older version has left it an expense. A remark does not change the books of that day, another price does.
  await asOwner(here, context => setReceiptCosts(context, note.id))
  const change = async (values: object) => expect((await owner.put(`${invoices}/${id}`, values)).status).toBe(200)
  await change({ notes: 'By van' })
  expect(await trialBalance(here)).toEqual({ purchases: 950, Supplier: -950 })
  await change({ items: [{ ...lamps, price: 9 }] })
  expect(await trialBalance(here)).toEqual({ inventory: 900, Supplier: -900 })
  await owner.delete(`${invoices}/${id}`)
  expect(await trialBalance(here)).toEqual({})

  const both = [
    { item_id: desk.id, quantity: 1, custom_cost: 80 },
    { item_id: lamps.item_id, quantity: 1, custom_cost: 0 },
  ]
  const mixed = await owner.create(notes, { ...goods, items: both })
  await send(invoices, { ...document([{ ...line(1, 100), item_id: desk.id }, line(1, 10)]), ...ofNote(mixed) })
  // The desk came for 80 and stays at that, so 20 of its invoiced 100 remains an expense. The lamp
  // came for 0 and takes its 10 from the invoice, which makes 90 in stock.
  expect(await trialBalance(here)).toEqual({ inventory: 90, purchases: 20, Supplier: -110 })
  await expectSoundBooks(here)
})

test('a forgotten row gives its goods their cost, also at the same total, and a remark leaves the stock alone', async () => {
  const { here, owner, warehouse, send, document, line } = await purchasing()
  const desk = { ...line(1, 20), item_id: (await owner.create('modules/common/resources/items', { name: 'Desk' })).id }
  const items = [line(1, 10), desk].map(({ item_id, quantity }) => ({ id: item_id, quantity }))
  const note = await send(notes, { type: 'receiving_note', warehouse_id: warehouse.id, items })
  // A lamp at 30 is billed for a note that also holds a desk. The total is 30 before and after the
  // correction, so comparing totals alone would miss that the goods still need their costs.
  const { id } = await send(invoices, { ...document([line(1, 30)]), ...ofNote(note) })
  const change = async (values: object) => expect((await owner.put(`${invoices}/${id}`, values)).status).toBe(200)
  await change({ items: [line(1, 10), desk] })
  expect(await trialBalance(here)).toEqual({ inventory: 30, Supplier: -30 })

  const workedOut = () =>
    asOwner(here, context => rowsOf(context, sql`select id, updated_at from stock_transaction_items order by id`))
  // The time of the last update shows whether a row was written at all, which unchanged amounts
  // would not reveal.
  const before = await workedOut()
  await change({ notes: 'By van' })
  expect(await workedOut()).toEqual(before)
  await expectSoundBooks(here)
})

test('the invoices for an order that comes in parts add up to it', async () => {
  const { here, owner, send, document, line, receive } = await purchasing()
  const terms = {
    currency: 'USD',
    currency_rate: 48.37,
    shipping_cost: 100,
    discount_value: 0.1,
  }
  // 30 - 1 - 0.1 + 100 makes 128.90, which cannot be split into three equal parts in cents. The
  // rounding of the parts must still add up to it.
  const order = await send(orders, { ...document([line(3, 10, { discount_value: 1 })]), ...terms })
  const totals = []
  for (let part = 0; part < 3; part++) {
    const note = await receive(1, order)
    // The order is fetched anew for each part, so that invoiceForPart sees it as it is after the
    // note just received.
    const ordered = (await owner.get(`${orders}/${order.id}`)).body.data
    const { items, terms } = invoiceForPart<any>(ordered, [{ item_id: ordered.items[0].item_id, quantity: 1 }])
    const lines = items.map(({ line, terms }) => ({ item_id: line.item_id, ...terms }))
    const head = { currency: 'USD', currency_rate: 48.37, ...terms, ...ofNote(note) }
    totals.push((await send(invoices, { ...document(lines), ...head })).total)
  }
  expect(sumMoney(totals)).toBe(order.total)
  await expectSoundBooks(here)
})

test('many pieces of little worth enter the stock at what was paid for them, also in parts', async () => {
  const { here, owner, send, document, line, receive, takeOverCosting } = await purchasing()
  await owner.post('modules/settings', { group: 'general', key: 'app_currency', value: 'OMR' })
  const buy = async (quantity: number, price: number, more = {}) =>
    send(invoices, { ...document([line(quantity, price)]), currency: 'OMR', ...more })
  await receive(1000, await buy(1000, 0.025))
  // With 1 for shipping, a piece costs 0.00401. Rounded to the three decimals of OMR it would be
  // 0.004, and over 100,000 pieces the 1 would be lost. 25 and 401 make the 426 below.
  const rest = await buy(100_000, 0.004, { shipping_cost: 1 })
  await receive(40_000, rest)
  await receive(60_000, rest)
  expect(await trialBalance(here)).toMatchObject({ inventory: 426 })
  await takeOverCosting()
  // The note is received before buy is called, because its id goes into the invoice. 15.01 over
  // 30,000 pieces has no exact cost per piece in decimals, yet the stock must grow by just that
  // amount.
  await buy(30_000, 0.0005, { shipping_cost: 0.01, ...ofNote(await receive(30_000)) })
  expect(await trialBalance(here)).toMatchObject({ inventory: 441.01 })
  await expectSoundBooks(here)
})

test('where invoices control the costing, a note is worth what its invoice and settlement say', async () => {
  const { here, owner, send, document, line, receive, change, takeOverCosting } = await purchasing()
  await takeOverCosting()
  // While costing is done this way, an invoice for goods that names no note is refused.
  expect((await owner.post(invoices, document([line(10, 12)]))).body.errors).toHaveProperty('reference_type')
  const note = await receive(10, undefined, 10)
  const { id } = await send(invoices, { ...document([line(10, 12)]), shipping_cost: 10, ...ofNote(note) })
  // The note alone was worth 100. Its invoice makes that 120 for the goods and 10 for shipping.
  expect(await trialBalance(here)).toEqual({ inventory: 130, Supplier: -130 })

  await send(`${invoices}/${id}/settlement`, { shipping_cost: 50, other_cost: 0, currency: 'EGP' })
  // The second settlement takes the place of the first, so 20 is added to the 130, and not 70. It
  // is booked against accrued costs and leaves the supplier's account alone.
  const settled = await send(`${invoices}/${id}/settlement`, { shipping_cost: 15, other_cost: 5, currency: 'EGP' })
  expect(settled).toMatchObject({ total: 130, settlement: { shipping_cost: 15, other_cost: 5 } })
  expect(await trialBalance(here)).toEqual({ inventory: 150, Supplier: -130, accrued: -20 })
  await expectSoundBooks(here)

  await owner.delete(`${invoices}/${id}`)
  // Without its invoice the note falls back to its own cost of 10 x 10, and the settlement goes
  // too. Nothing bills it any longer, so its quantity can be changed again.
  expect(await trialBalance(here)).toEqual({ inventory: 100, purchases: -100 })
  await change(note, 5)
})

test('a request is completed while an order that was made from it stands', async () => {
  const { owner, send, document, line } = await purchasing()
  // The status sent here is ignored: a request starts as pending, and orders move it from there.
  const request = await send(requests, { type: 'product', status: 'completed', items: [{ quantity: 0 }] })
  const status = async () => (await owner.get(`${requests}/${request.id}`)).body.data.status
  expect(await status()).toBe('pending')
  const ordered = { ...document([line(1, 10), line(0, 10)]), request_id: request.id }
  const order = await send(orders, ordered)
  expect(await status()).toBe('completed')
  // A second order for the same request is refused as long as the first one stands.
  expect((await owner.post(orders, ordered)).body.errors).toHaveProperty('request_id')
  await owner.delete(`${orders}/${order.id}`)
  expect(await status()).toBe('pending')
})

test('what a request is approved for is what it asks for', async () => {
  const { here, owner, send, line } = await purchasing()
  const [approver, other] = [await here.member(), await here.member()]
  const wanted = { type: 'product', items: [line(1, 10)], approvers_ids: [approver.id] }
  const { id, items, approval } = await send(requests, wanted)
  const statuses = [
    await approver.get(`${requests}/${id}`),
    await other.get(`${requests}/${id}`),
    await approver.get(requests),
  ]
  // The approver may open the request that waits for him, but this does not open the list to him.
  // A member with no part in it cannot open it at all.
  expect(statuses.map(({ status }) => status)).toEqual([200, 403, 403])
  expect(statuses[0].body.data).toMatchObject({ id, is_of_others: true })
  await approver.put(`modules/common/resources/approvals/${approval.id}/approve`)
  const approvedAfter = async (change: object) =>
    Boolean((await owner.put(`${requests}/${id}`, change)).body.data.approval.approved_at)
  // Sending back the same type and items leaves the approval in place. Raising the quantity from 1
  // to 1000 is no longer what was approved, so the approval lapses.
  expect(await approvedAfter({ type: 'product', items })).toBe(true)
  expect(await approvedAfter({ items: [{ ...items[0], quantity: 1000 }] })).toBe(false)
})

test('a member who may only ask for goods sees his own requests', async () => {
  const { here, send } = await purchasing()
  const other = await send(requests, { type: 'service' })
  const asker = await here.member({ apps: ['pms'], keys: ['pms_create_requests'] })
  const { id } = (await asker.post(requests, { type: 'product' })).body.data
  expect((await asker.get(requests)).body.data).toMatchObject([{ id }])
  // Somebody else's request is answered as if it did not exist. His own is visible to him but may
  // not be edited, hence 403 and not 404.
  expect((await asker.get(`${requests}/${other.id}`)).status).toBe(404)
  expect((await asker.put(`${requests}/${id}`, { notes: 'x' })).status).toBe(403)
})

test('each kind of document has rights of its own', async () => {
  const { here, send, document, line } = await purchasing()
  const { id } = await send(invoices, document([line(1, 10)]))
  const clerk = await here.member({ apps: ['pms'], keys: ['pms_invoices_view'] })
  expect((await clerk.get(`${invoices}/${id}`)).status).toBe(200)
  // The clerk has the right to view invoices and nothing more, so the other kinds of document are
  // closed to him, and so is any change to the invoices that he can read.
  const refused = [
    ...[orders, returns, requests, 'modules/pms/suppliers/payments', 'modules/pms/reports/overview'].map(path =>
      clerk.get(path),
    ),
    clerk.post(invoices, document([line(1, 10)])),
    clerk.put(`${invoices}/${id}`, { notes: 'x' }),
    clerk.delete(`${invoices}/${id}`),
    clerk.post(`${invoices}/${id}/settlement`, { other_cost: 1 }),
    clerk.post('modules/general-finances/payments', { type: 'pms_invoices', payable_id: id, amount: 1 }),
  ]
  for (const answer of await Promise.all(refused)) expect(answer.status).toBe(403)

  const order = `${orders}/${(await send(orders, document([line(1, 10)]))).id}`
  // Whoever writes invoices may open a single order, since billing received goods needs it, but
  // not the list of orders. The right to view invoices does not open an order.
  const biller = await here.member({ apps: ['pms'], keys: ['pms_invoices_create'] })
  const answers = await Promise.all([biller.get(order), biller.get(orders), clerk.get(order)])
  expect(answers.map(({ status }) => status)).toEqual([200, 403, 403])
})
