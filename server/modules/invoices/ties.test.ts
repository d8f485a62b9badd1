/*
 * Runs sales, returns, credit notes and warehouse notes against a fresh company and checks that
 * lines stay tied to their sources and that goods are counted once. Each test calls the shared
 * setup, which stocks twenty chairs and hands back helpers for writing documents and notes, then
 * follows the stock figure step by step. Order matters within a test, since each step builds on
 * the stock and the documents left by those before it. When a test ends, the books of its company
 * are checked as well.
 */
import { modelClass } from '@contract/models'
import { eq } from 'drizzle-orm'
import { expect, onTestFinished, test } from 'vitest'
import { workingBranch } from '../../core/branch-numbers'
import { asOwner } from '../../core/callers'
import { expectSoundBooks, trialBalance } from '../../testing/books'
import { company } from '../../testing/suite'
import { customers } from '../customers/tables'
import { moveStock } from '../stock'
import { stockLines, warehouses } from '../stock/tables'
import { invoiceItems } from './tables'
import { tieOlder } from './older'

const path = 'modules/invoices/invoices'
const orders = 'modules/common/resources/sales-orders'
const notes = 'modules/wsm/transactions'
/**
 * Pads the day to two digits, so day(5) gives 2026-03-05T10:00:00Z. March has 31 days, so 1 to 31
 * are the numbers that fit.
 */
const day = (date: number) => `2026-03-${String(date).padStart(2, '0')}T10:00:00Z`

/** A customer, and twenty chairs in stock at 10. */
const shop = async () => {
  const here = await company()
  // Registered before anything is written, so the books are checked at the end of every test that
  // uses this setup, even one that fails halfway.
  onTestFinished(() => expectSoundBooks(here))
  const { owner } = here
  const chair = (await owner.post('modules/common/resources/items', { name: 'Chair', price: 100, cost: 10 })).body.data
  // The customer, the warehouse and the opening stock are written straight to the database layer
  // instead of through requests. Twenty chairs at 10 make an opening value of 200, on which the
  // stock figures below rest.
  const { customer, warehouse } = await asOwner(here, async context => {
    const named = { company_name: 'Lotus', country_code: 'EG', referral: 'other' }
    const [customer] = await context.db.insert(customers).values(named).returning()
    const place = { name: 'Store', branch_id: await workingBranch(context), display_id: 99 }
    const [warehouse] = await context.db.insert(warehouses).values(place).returning()
    const lines = [{ item_id: chair.id, quantity: 20, cost: 10 }]
    await moveStock(context, { type: 'opening_stock', warehouse_id: warehouse.id, date: new Date(day(1)), lines })
    return { customer, warehouse }
  })
  // Spread into a document, these two values make the goods move together with it: a sale of ten
  // then takes the stock from 20 to 10. Sales written without them leave the stock alone until a
  // warehouse note is made.
  const delivered = { warehouse_id: warehouse.id, validate_wsm_stock: true }
  const chairs = (quantity: number, currency_price = 100) => ({ item_id: chair.id, quantity, currency_price })
  // The defaults stand before the given values, so a test can override them, for example with
  // is_draft: true. The raw answer is returned, which lets tests look at refusals too.
  const write = (values: object) =>
    owner.post(path, { invoiceable_id: customer.id, is_draft: false, invoice_date: day(5), ...values })
  // Unwraps an answer that has to succeed. The check sits here so that a failed step shows up
  // where it happened and not later as a wrong stock figure.
  const made = async (answer: ReturnType<typeof write>) => {
    const { body } = await answer
    expect(body).toMatchObject({ status: 'success' })
    return body.data
  }
  return {
    here,
    owner,
    chair,
    customer,
    delivered,
    chairs,
    write,
    made,
    sell: (values: object) => made(write(values)),
    change: (id: number, values: object) => owner.post(`${path}/${id}`, values),
    read: async (id: number) => (await owner.get(`${path}/${id}`)).body.data,
    // Reads the number of chairs from the books: the inventory balance divided by the cost of one,
    // so 200 / 10 = 20. This holds only while each chair in stock is valued at 10. Without an
    // inventory balance the answer is 0.
    inStock: async () => ((await trialBalance(here)).inventory ?? 0) / 10,
    // Notes are dated the 6th, a day after the default invoice date. What is passed as `more`
    // comes last, so it can set another date as well as the link to an order, an invoice or an
    // earlier note.
    note: (type: string, quantity: number, more: object) =>
      owner.post(notes, {
        type,
        warehouse_id: warehouse.id,
        date: day(6),
        items: [{ id: chair.id, quantity }],
        ...more,
      }),
  }
}

test('an item that was sold at two prices comes back line by line', async () => {
  const { here, owner, customer, chair, write, sell, change, read, chairs } = await shop()
  const line = { itemizable_type: modelClass.item, itemizable_id: chair.id }
  const items = [
    { ...line, quantity: 1, currency_price: 100 },
    { ...line, quantity: 10, currency_price: 50 },
  ]
  const order = await owner.post(orders, { customer_id: customer.id, items })
  const { id: sales_order_id, items: ordered } = order.body.data
  const sale = await sell({ sales_order_id, items: [chairs(1), chairs(10, 50)] })
  expect(sale.items.map((billed: any) => billed.order_line_id)).toEqual(ordered.map(({ id }: any) => id))

  const [dear, cheap] = sale.items
  const back = { type: 'bounce_invoice', reference_id: sale.id }
  const returned = await sell({ ...back, items: [{ ...chairs(1), sale_line_id: dear.id }] })
  // The one chair at 100 is back, so 1 - 1 = 0 are left of that line, while the ten at 50 are
  // untouched. Had the return been taken from the item as a whole, the cheap line could have
  // shrunk instead.
  expect((await read(sale.id)).left.lines).toMatchObject([
    { id: dear.id, quantity: 0 },
    { id: cheap.id, quantity: 10, paid: 50 },
  ])
  // Ten chairs of the same item could still come back, but the named line has none left, so the
  // return is refused.
  expect((await write({ ...back, items: [{ ...chairs(1), sale_line_id: dear.id }] })).status).toBe(409)
  // What names no line is known by its price.
  expect((await sell({ ...back, items: [chairs(4, 50)] })).items).toMatchObject([{ sale_line_id: cheap.id }])
  // Four of the ten at 50 have come back, which leaves 6. The other line could not have been meant
  // in any case, as it sold a single piece.
  expect((await read(sale.id)).left.lines).toMatchObject([{ quantity: 0 }, { quantity: 6 }])
  // A program sends the lines without their ids, and in another order.
  const sent = await change(sale.id, { items: [chairs(10, 50), chairs(1)] })
  // The lines keep their ids although they arrive reversed and without them. The returns above
  // point to these ids, so new ones would cut the returns off from what they bring back.
  expect(sent.body.data.items).toMatchObject([{ id: cheap.id }, { id: dear.id }])
  await change(sale.id, { items: sale.items })
  expect((await owner.put(`${orders}/${sales_order_id}`, { items })).body.data.items).toMatchObject(ordered)

  // What an older version has stored is matched in the same way.
  const stored = () =>
    asOwner(here, ({ db }) => db.select().from(invoiceItems).where(eq(invoiceItems.invoice_id, returned.id)))
  // Empties both links on all invoice lines, so that tieOlder has to find them again from items,
  // prices and positions alone.
  await asOwner(here, ({ db }) => db.update(invoiceItems).set({ order_line_id: null, sale_line_id: null }))
  await asOwner(here, tieOlder)
  // Both sale lines sold enough for a return of one piece, so here the price of 100 settles it.
  expect(await stored()).toMatchObject([{ sale_line_id: dear.id }])
  expect((await read(sale.id)).items).toMatchObject(ordered.map(({ id }: any) => ({ order_line_id: id })))
})

test('a credit note brings goods back at the price that was paid after all discounts, or as somebody says', async () => {
  const { owner, customer, chair, delivered, sell, change, chairs, inStock } = await shop()
  // Ten percent off the whole document turns the price of 100 on the line into 90 paid. Later
  // steps compare with 90, not with 100.
  const terms = { total_discount_type: 'percentage', total_discount_value: 10 }
  const sale = await sell({ ...delivered, ...terms, items: [chairs(10)] })
  const asked = `customer_id=${customer.id}&items[]=${chair.id}`
  expect((await owner.get(`modules/invoices/last-paid?${asked}`)).body.data).toEqual({ [chair.id]: 90 })
  const credit = (items: object[]) => sell({ ...delivered, type: 'credit_note_invoice', reference_id: sale.id, items })
  const paid = await credit([chairs(2, 90)])
  // A credit at the 90 that was paid counts as goods coming back: 20 - 10 + 2 = 12.
  expect([paid.items[0].is_price_only, await inStock()]).toEqual([false, 12])
  // A price of 20 differs from the 90 paid, so this credit lowers the price only. It carries no
  // cost and moves no chair.
  expect((await credit([chairs(2, 20)])).items).toMatchObject([{ is_price_only: true, cost: 0 }])
  // The explicit flag outweighs the comparison of prices. At 20 the line would be a mere price
  // cut, yet the chair comes back at its cost of 10 and the stock goes from 12 to 13.
  const decided = await credit([{ ...chairs(1, 20), goods_come_back: true }])
  expect([decided.total_cost, await inStock()]).toEqual([10, 13])
  // A program that sends the line as it was leaves that decision.
  expect((await change(decided.id, { po: '7', items: decided.items })).body.data.items[0].is_price_only).toBe(false)
  // Taking the decision back removes that one chair from the stock again, 13 - 1 = 12.
  await change(decided.id, { items: [{ ...decided.items[0], goods_come_back: false }] })
  expect(await inStock()).toBe(12)

  // Without an invoice, the lowest price on the customer's last one counts.
  await sell({ items: [chairs(1), chairs(10, 50)] })
  // The last invoice sold chairs at 100 and at 50. The lowest, 50, is the measure, so the line at
  // 50 returns goods and the line at 40 only lowers the price.
  const note = await sell({ type: 'credit_note_invoice', items: [chairs(1, 50), chairs(1, 40)] })
  expect(note.items).toMatchObject([{ is_price_only: false }, { is_price_only: true }])
})

test('goods come back once, whichever paper brings them', async () => {
  const { sell, change, delivered, made, note, chairs, inStock, here } = await shop()
  const sale = await sell({ ...delivered, items: [chairs(10)] })
  // The opening stock has a line of 20, so looking for a quantity of 10 finds the delivery that
  // the sale has just made.
  const [{ transaction_id: related_id }] = await asOwner(here, ({ db }) =>
    db.select().from(stockLines).where(eq(stockLines.quantity, 10)),
  )
  await made(note('refund_note', 4, { related_id }))
  expect(await inStock()).toBe(14)
  // The note has already brought four chairs back. The return of four covers those same chairs, so
  // the stock stays at 14; the next return, of one more, raises it to 15.
  const back = await sell({ ...delivered, type: 'bounce_invoice', reference_id: sale.id, items: [chairs(4)] })
  expect(await inStock()).toBe(14)
  await sell({ ...delivered, type: 'bounce_invoice', reference_id: sale.id, items: [chairs(1)] })
  expect(await inStock()).toBe(15)
  // The return becomes a draft, but its four chairs came in by the separate note, so they stay in
  // stock.
  expect((await change(back.id, { is_draft: true })).status).toBe(200)
  expect(await inStock()).toBe(15)

  const other = await sell({ ...delivered, items: [chairs(10)] })
  // By now two stock lines have a quantity of 10. Sorted by id, the first belongs to the earlier
  // sale and is skipped.
  const [, { transaction_id }] = await asOwner(here, ({ db }) =>
    db.select().from(stockLines).where(eq(stockLines.quantity, 10)).orderBy(stockLines.id),
  )
  await made(note('refund_note', 4, { related_id: transaction_id }))
  // The second sale took the stock from 15 to 5 and the note brought it to 9. Ten went out and
  // four came back, which is just the six now invoiced, so the correction must move nothing.
  expect((await change(other.id, { items: [chairs(6)] })).status).toBe(200)
  expect(await inStock()).toBe(9)
})

test('the customer returns what he has, whatever came back before the invoice, and gets another piece for a broken one', async () => {
  const { owner, customer, chair, sell, made, note, chairs, inStock, change, delivered } = await shop()
  const items = [{ itemizable_type: modelClass.item, itemizable_id: chair.id, quantity: 10, currency_price: 100 }]
  const order = (await owner.post(orders, { customer_id: customer.id, items })).body.data
  // Writes a return that moves no goods by itself, then the note that brings them in, linked to
  // that return. The answer of the note is handed back unchecked, so callers wrap it in made.
  const giveBack = async (sale: { id: number }, quantity: number) => {
    const back = await sell({ type: 'bounce_invoice', reference_id: sale.id, items: [chairs(quantity)] })
    return note('refund_note', quantity, { reference_type: modelClass.invoice, reference_id: back.id })
  }

  const left = await made(note('delivery_note', 10, { sales_order_id: order.id }))
  await made(note('refund_note', 4, { related_id: left.id }))
  const sale = await sell({ sales_order_id: order.id, items: [chairs(6)] })
  await made(giveBack(sale, 2))
  // 20 - 10 + 4 + 2 = 16. The four that came back before the invoice are not billed, and two of
  // the six billed were returned, so the customer has the four he is due and a further delivery is
  // refused.
  expect(await inStock()).toBe(16)
  expect((await note('delivery_note', 1, { sales_order_id: order.id })).status).toBe(422)

  const other = await sell({ items: [chairs(5)] })
  const ofSale = { reference_type: modelClass.invoice, reference_id: other.id }
  const first = await made(note('delivery_note', 5, ofSale))
  await made(note('refund_note', 1, { related_id: first.id }))
  // Five were delivered and one came back by a note without a return invoice, so he is owed one
  // replacement. Two are too many, one is accepted, and after it nothing is owed.
  expect((await note('delivery_note', 2, ofSale)).status).toBe(422)
  await made(note('delivery_note', 1, ofSale))
  expect((await note('delivery_note', 1, ofSale)).status).toBe(422)
  await made(giveBack(other, 2))
  // From 16: five out, one back, one replacement out and two returned make 13.
  expect(await inStock()).toBe(13)

  // An invoice whose note follows it by itself is corrected after some have come back.
  const corrected = await sell({ ...delivered, items: [chairs(10)] })
  const { data } = (await owner.get(`${notes}?type=delivery_note&all_warehouses=1`)).body
  // The list also holds delivery notes that this test made by hand, so the flag picks the one that
  // follows the invoice.
  const related_id = data.find(({ automatic }: { automatic: boolean }) => automatic).id
  await made(note('refund_note', 4, { related_id }))
  expect((await change(corrected.id, { items: [chairs(6)] })).status).toBe(200)
  // 13 - 10 + 4 = 7. Lowering the invoice from ten to six agrees with the four already back, so
  // nothing moves a second time.
  expect(await inStock()).toBe(7)
  await sell({ ...delivered, type: 'bounce_invoice', reference_id: corrected.id, items: [chairs(2)] })
  expect(await inStock()).toBe(9)
})

test('the form of a delivery gets what the customer still misses', async () => {
  const { owner, chair, sell, write, made, note, chairs, read, here } = await shop()
  const sale = await sell({ items: [chairs(6), chairs(4, 90)] })
  // Each call really writes a return, so the quantities add up over the test: three here and one
  // more at the end.
  const toldOfReturn = async (quantity: number) =>
    (await write({ type: 'bounce_invoice', reference_id: sale.id, items: [chairs(quantity)] })).body.message
  // Nothing has been delivered yet, so there are no goods to bring back and the answer does not
  // mention them.
  expect(await toldOfReturn(3)).not.toContain('come back')
  const ofSale = { reference_type: modelClass.invoice, reference_id: sale.id }
  const address = `modules/wsm/open-goods?${new URLSearchParams({ ...ofSale, reference_id: String(sale.id) })}`
  const open = async () => (await owner.get(address)).body.data
  // The two lines of the same item are added up and the return is taken off: 6 + 4 - 3 = 7.
  expect(await open()).toEqual([{ item_id: chair.id, quantity: 7 }])
  const delivery = await made(note('delivery_note', 7, ofSale))
  expect(await open()).toEqual([])
  await made(note('refund_note', 1, { related_id: delivery.id }))
  expect(await open()).toEqual([{ item_id: chair.id, quantity: 1 }])
  // Seven went out and one came back, which leaves 6. They fill the first line before the second
  // gets any.
  expect((await read(sale.id)).items).toMatchObject([{ processed_quantity: 6 }, { processed_quantity: 0 }])
  expect(await toldOfReturn(1)).toContain('come back')
  // Access to the warehouse app alone does not open the goods of an invoice.
  const reader = await here.member({ apps: ['wsm'] })
  expect((await reader.get(address)).status).toBe(403)
})

test('a return that is dated before its delivery brings the goods back on the day on which they left', async () => {
  const { sell, delivered, owner, chairs, inStock, made, note } = await shop()
  const sale = await sell({ items: [chairs(10)] })
  const ofSale = { reference_type: modelClass.invoice, reference_id: sale.id }
  // The delivery is dated the 9th, while the return below takes the default date, the 5th. Goods
  // cannot come back before they have left, so the note of the return gets the later day.
  await made(note('delivery_note', 10, { ...ofSale, date: day(9) }))
  await sell({ ...delivered, type: 'bounce_invoice', reference_id: sale.id, items: [chairs(4)] })
  expect(await inStock()).toBe(14)
  const { data } = (await owner.get(`${notes}?type=refund_note&all_warehouses=1`)).body
  expect(data).toMatchObject([{ day: '2026-03-09' }])
})

test('what an order has delivered stays on its invoice, and no more goes than that says', async () => {
  const { owner, customer, chair, sell, write, change, made, note, chairs } = await shop()
  const items = [{ itemizable_type: modelClass.item, itemizable_id: chair.id, quantity: 6, currency_price: 100 }]
  const order = (await owner.post(orders, { customer_id: customer.id, items })).body.data
  const ofOrder = { sales_order_id: order.id }
  await made(note('delivery_note', 4, ofOrder))
  const invoice = await sell({ ...ofOrder, items: [chairs(6)] })
  // Four chairs have gone out for the order, so its invoice may go down to four but not to two.
  expect((await change(invoice.id, { items: [{ ...invoice.items[0], quantity: 2 }] })).status).toBe(409)
  expect((await change(invoice.id, { items: [{ ...invoice.items[0], quantity: 4 }] })).status).toBe(200)
  // The order still says six, but its invoice now says four and all of those have been delivered.
  // The invoice sets the limit.
  expect((await note('delivery_note', 2, ofOrder)).status).toBe(422)

  const next = (await owner.post(orders, { customer_id: customer.id, items })).body.data
  // Names the order by type and id instead of by sales_order_id. The draft must block the deletion
  // of the order all the same, until the draft itself is deleted.
  const from = { targetable_type: modelClass.salesOrder, targetable_id: next.id, items: [chairs(6)] }
  const draft = (await write({ ...from, is_draft: true })).body.data
  expect((await owner.delete(`${orders}/${next.id}`)).status).toBe(409)
  await owner.delete(`${path}/${draft.id}`)
  expect((await owner.delete(`${orders}/${next.id}`)).status).toBe(200)
})

test('a flat that comes back can be sold again, by whatever name and paper', async () => {
  const { owner, customer, sell } = await shop()
  const estates = 'modules/real-estates'
  const flats = await Promise.all(
    ['A-1', 'A-2'].map(async code => {
      const flat = await owner.post(`${estates}/items`, { code, price: 1000 })
      return flat.body.data
    }),
  )
  const items = flats.map(({ id }) => ({
    itemizable_type: modelClass.realEstateItem,
    itemizable_id: id,
    quantity: 1,
    currency_price: 1000,
  }))
  const order = (await owner.post(orders, { customer_id: customer.id, items })).body.data
  // These lines carry the id of their order line and a name but no item id. The first is renamed
  // below, so its name no longer matches and only the given id still leads to the order line.
  const [first, second] = order.items.map(({ id: order_line_id, name }: any) => ({
    order_line_id,
    name,
    quantity: 1,
    currency_price: 1000,
  }))
  const sale = await sell({
    sales_order_id: order.id,
    items: [{ ...first, name: `${first.name} with garden` }, second],
  })
  // Reads how many of each flat count as sold: 1 while it is taken, 0 once it can be sold again.
  const left = async () =>
    (await Promise.all(flats.map(({ id }) => owner.get(`${estates}/items/${id}`)))).map(
      ({ body }) => body.data.sales_order_items_sum_quantity,
    )
  const back = (type: string, at: number, more = {}) =>
    sell({ type, reference_id: sale.id, items: [{ ...sale.items[at], sale_line_id: sale.items[at].id, ...more }] })
  // Crediting 100 of a price of 1000 is a price cut, so both flats stay sold.
  await back('credit_note_invoice', 0, { currency_price: 100 })
  expect(await left()).toEqual([1, 1])
  const returned = await back('bounce_invoice', 1)
  expect(await left()).toEqual([1, 0])
  // Deleting the return makes the flat sold again. The credit note that follows is for the full
  // 1000, so it frees the flat just as the return did.
  await owner.delete(`${path}/${returned.id}`)
  await back('credit_note_invoice', 1)
  expect(await left()).toEqual([1, 0])
})
