/*
 * Tests whether production still agrees with the stock and the books while orders are traded at
 * random. The trade first stores one overhead, two bills and one production line, and then hands
 * back a list of actions on orders and receipts, which pass new receipts to each other through
 * `made`. The invariants work out the value of materials from stock notes and that of overheads
 * from what orders used, and compare both with accounts and finished goods.
 */
import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { automaticBalance, baseDecimals, defineProof, none } from '../../testing/proof'
import type { Made } from '../../testing/random-tools'

/**
 * The id goes into the query as raw SQL so that it can name a column of the surrounding query,
 * such as prod_orders.id. Pass only fixed column names. Without a completed note the result is 0
 * and not null, so comparisons with it still work.
 */
const valueOf = (type: string, id: string) => sql`(
  select coalesce(sum(value), 0) from stock_transaction_items join stock_transactions note on note.id = transaction_id
  where state = 'completed' and reference_type = ${type} and reference_id = ${sql.raw(id)})`
/**
 * The order is reached in two steps: the refund names the note that took the materials by
 * related_id, and that note names the order.
 */
const broughtBack = sql`(
  select coalesce(sum(value), 0) from stock_transaction_items join stock_transactions note on note.id = transaction_id
  join stock_transactions taken on taken.id = note.related_id
  where note.state = 'completed' and note.against = 'production' and taken.reference_type = ${modelClass.prodOrder} and taken.reference_id = prod_orders.id)`
/**
 * Materials worth 100, of which 30 were brought back, count as 70.
 */
const materials = sql`(${valueOf(modelClass.prodOrder, 'prod_orders.id')} - ${broughtBack})`

/** What an order has to pay for its overheads, each rounded once. */
const charged = sql`(
  select coalesce(sum(amount), 0) from (
    select round(sum(quantity * unit_cost), ${baseDecimals}) as amount from prod_used_overheads
    where order_id = prod_orders.id group by overhead_id
  ) parts)`

/**
 * A pending receipt does not count, so the materials of its order stay in work in progress.
 */
const hasCome = sql`exists (select from prod_receipts where order_id = prod_orders.id and status = 'completed')`

/**
 * `select from (select) books` gives one row without columns, so that two totals can be compared
 * in its where clause. A row comes back only if they differ.
 */
export default defineProof<'productionOrders' | 'productionReceipts'>({
  invariants: {
    'work in progress is worth the materials of orders whose goods have not come in yet': none(sql`
      select from (select) books where ${automaticBalance('production')} <>
        (select coalesce(sum(${materials}), 0) from prod_orders where not ${hasCome})`),
    'the goods of an order are worth its materials and overheads': none(sql`
      select prod_orders.id from prod_orders join prod_receipts on order_id = prod_orders.id and prod_receipts.status = 'completed'
      where ${valueOf(modelClass.prodOrderReceipt, 'prod_receipts.id')} <> ${materials} + ${charged}`),
    'the standard accounts hold the overheads of the goods that have come in': none(sql`
      select from (select) books where (select coalesce(sum(${charged}), 0) from prod_orders where ${hasCome}) <> (
        select coalesce(sum(currency_credit - currency_debit), 0) from journal_lines
        join accounts on accounts.id = account_id and targetable_type = ${modelClass.prodOverhead} and purpose = 'standard'
        join journals on journals.id = journal_id and kind is not null)`),
    'an order has left the state of waiting when, and only when, its materials have been taken': none(sql`
      select id from prod_orders where (run_at is null) <> (status in ('scheduled', 'pending', 'no_mat_stock'))
        or (finished_at is null) = (exists (select from prod_receipts where order_id = prod_orders.id))`),
  },

  paths: { productionOrders: 'modules/prod/orders', productionReceipts: 'modules/prod/receipts' },
  async trade({ owner, warehouses, items, pick, chance, some, figure, quantity, send, on, made }) {
    const store = async (name: string, body: object) => (await owner.post(`modules/prod/${name}`, body)).body.data
    const overhead = await store('overheads', { name: 'Assembly', unit_cost: figure(90) })
    // The first good is made from the second, and that one from the third.
    const [first, second, third] = items
    // The second item is made from the first, and the third from both, so the goods of one order
    // can be materials of another. The first has no bill and is not ordered by `plan`.
    const bills = [
      { good: second, of: [first] },
      { good: third, of: [first, second] },
    ]
    for (const { good, of } of bills)
      await store('boms', {
        name: 'Bill',
        good_id: good.id,
        items: of.map(({ id }) => ({ item_id: id, quantity: figure(2, 3) })),
        overheads: [{ overhead_id: overhead.id, quantity: figure(2, 3) }],
      })
    const line = await store('lines', { name: 'Line', warehouse_id: warehouses[0].id })
    const plan = () =>
      send('post', 'productionOrders', [], {
        title: 'Order',
        line_id: line.id,
        warehouse_id: pick(warehouses).id,
        is_draft: chance(0.1),
        starts_at: new Date(Date.now() - 60_000),
        ends_at: new Date(),
        items: some(() => ({ item_id: pick(bills).good.id, quantity: quantity() })),
      })
    const act = (action: string) => on('productionOrders', ({ id }) => send('post', 'productionOrders', [id, action]))
    // An answer without a receipt registers nothing. A new receipt must be put into `made` so that
    // the actions on receipts can find it.
    const finish = on('productionOrders', async ({ id }) => {
      const answer = await send('post', 'productionOrders', [id, 'receipt'])
      const receipt = answer.body.data
      if (receipt) made.productionReceipts.set(receipt.id, receipt)
      return answer
    })
    const bringBack = async ({ id, model_name }: Made) => {
      const ofOrder = `reference_type=${encodeURIComponent(model_name)}&reference_id=${id}&all_warehouses=1`
      // The refund needs the id of the note that took the materials. With an empty list `taken.id`
      // would throw, which is why this action is limited to orders with a run_at.
      const [taken] = (await owner.get(`modules/wsm/transactions?${ofOrder}`)).body.data
      return send('post', 'notes', [], {
        type: 'refund_note',
        warehouse_id: pick(warehouses).id,
        date: new Date(),
        related_id: taken.id,
        items: [{ id: pick(items).id, quantity: figure(2, 3) }],
      })
    }
    // Planning and running fill four of the nine places, and the deletions also depend on a chance
    // of 0.3, so that orders can get further before they disappear.
    return [
      plan,
      plan,
      act('run'),
      act('run'),
      on('productionOrders', bringBack, ({ run_at }) => run_at),
      finish,
      on('productionReceipts', ({ id }) => send('put', 'productionReceipts', [id])),
      on('productionReceipts', ({ id }) => send('delete', 'productionReceipts', [id]), () => chance(0.3)), // prettier-ignore
      on('productionOrders', ({ id }) => send('delete', 'productionOrders', [id]), () => chance(0.3)), // prettier-ignore
    ]
  },
})
