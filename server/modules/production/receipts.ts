import { groupsOf } from '@contract/groups'
import { modelClass } from '@contract/models'
import { isReviewed } from '@contract/production'
import { exactSum } from '@contract/values'
import { and, eq, inArray, sql } from 'drizzle-orm'
import { done } from '../../core/answers'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { put } from '../../core/endpoint'
import { Refusal } from '../../core/refusal'
import { reportScope } from '../../core/report-scope'
import { during, equals, matches, resource } from '../../core/resource'
import { updateAll } from '../../core/rows'
import { credit, debit, holdBooks, postJournal, unpostJournal } from '../books'
import { baseCurrency } from '../common/exchange-rates'
import { cancelAutomaticNote, defineStockSource, moveWhatIsOpen, onRevalued, revalue } from '../stock'
import { stockLines, stockTransactions, warehouses } from '../stock/tables'
import { chargedOverheads, worthsOfGoods } from './costs'
import { changeOrder } from './course'
import { addedUp } from './goods'
import { orderItems, receiptRecord } from './record'
import { path } from './resources'
import {
  orderItems as goods,
  orders,
  receipts,
  usedMaterials,
  usedOverheads,
  type ProdOrderRow,
  type ReceiptRow,
} from './tables'
import { texts } from './texts'

const receiptReference = (id: number) => ({ type: modelClass.prodOrderReceipt, id })

const find = async ({ db }: Context, id: number) => (await db.select().from(receipts).where(eq(receipts.id, id))).at(0)
const orderOf = async ({ db }: Context, { order_id }: ReceiptRow) =>
  (await db.select().from(orders).where(eq(orders.id, order_id)))[0]

/** The value of the goods of each of these orders. Materials that were left over and returned are not included. */
const worthsOf = async (context: Context, ids: number[]) => {
  const { db } = context
  const currency = await baseCurrency(context)
  const [materials, overheads] = [
    await db.select().from(usedMaterials).where(among(usedMaterials.order_id, ids)).orderBy(usedMaterials.id),
    await db.select().from(usedOverheads).where(among(usedOverheads.order_id, ids)).orderBy(usedOverheads.id),
  ].map(used => groupsOf<any, number>(used, ({ order_id }) => order_id)) as [
    Map<number, (typeof usedMaterials.$inferSelect)[]>,
    Map<number, (typeof usedOverheads.$inferSelect)[]>,
  ]
  const left = await reportScope(context, []).rows(sql<{ order_id: number; item_id: number; value: number }>`
    select taken.reference_id as order_id, item_id, sum(case note.id when taken.id then value else -value end) as value
    from ${stockTransactions} taken
    join ${stockTransactions} note on note.state = 'completed'
      and (note.id = taken.id or (note.related_id = taken.id and note.against = 'production'))
    join ${stockLines} on transaction_id = note.id
    where taken.reference_type = ${modelClass.prodOrder} and ${among(sql`taken.reference_id`, ids)}
    group by 1, 2`)
  const values = new Map(left.map(({ order_id, item_id, value }) => [`${order_id} ${item_id}`, value]))
  const valueIn = (order: number) => (item: number) => values.get(`${order} ${item}`) ?? 0
  return new Map(
    ids.map(id => [id, worthsOfGoods(materials.get(id) ?? [], overheads.get(id) ?? [], valueIn(id), currency)]),
  )
}

defineStockSource(modelClass.prodOrderReceipt, async (context, id) => {
  const receipt = await find(context, id)
  if (receipt?.status !== 'completed') return
  const worths = (await worthsOf(context, [receipt.order_id])).get(receipt.order_id)!
  const made = addedUp(await orderItems.stored(context, receipt.order_id))
  return {
    moves: 'receiving_note',
    party_id: null,
    lines: made.map(good => ({ ...good, worth: worths.get(good.item_id) ?? 0 })),
  }
})

onRevalued(async (context, notes) => {
  const taken = notes.flatMap(note => (note.against === 'production' ? (note.related_id ?? note.id) : []))
  if (!taken.length) return
  const ordersOf = context.db
    .select({ id: stockTransactions.reference_id })
    .from(stockTransactions)
    .where(and(among(stockTransactions.id, taken), eq(stockTransactions.reference_type, modelClass.prodOrder)))
  const notesOfGoods = await context.db
    .select({ order_id: receipts.order_id, note: stockTransactions.id })
    .from(receipts)
    .innerJoin(
      stockTransactions,
      and(
        eq(stockTransactions.reference_type, modelClass.prodOrderReceipt),
        eq(stockTransactions.reference_id, receipts.id),
        eq(stockTransactions.state, 'completed'),
      ),
    )
    .where(inArray(receipts.order_id, ordersOf))
  if (!notesOfGoods.length) return
  const worths = await worthsOf(
    context,
    notesOfGoods.map(({ order_id }) => order_id),
  )
  await revalue(
    context,
    notesOfGoods.flatMap(({ note, order_id }) =>
      [...worths.get(order_id)!].map(([item_id, worth]) => ({ note, item_id, worth })),
    ),
  )
})

/** Books the overheads of a finished order on the goods that it has produced. */
const postOverheads = async (context: Context, receipt: ReceiptRow, { warehouse_id }: ProdOrderRow) => {
  const { db } = context
  const used = await db.select().from(usedOverheads).where(eq(usedOverheads.order_id, receipt.order_id))
  const charged = chargedOverheads(used, await baseCurrency(context))
  const [{ branch_id }] = await db.select().from(warehouses).where(eq(warehouses.id, warehouse_id))
  await postJournal(context, receiptReference(receipt.id), 'prod_receipt', {
    date: receipt.completed_at!,
    branch_id,
    lines: [
      debit('production', exactSum(charged.map(({ amount }) => amount))),
      ...charged.map(({ overhead_id, amount }) =>
        credit({ type: modelClass.prodOverhead, id: overhead_id, purpose: 'standard' }, amount),
      ),
    ],
  })
}

/** Adds the goods to the stock. Their value is that of their materials and overheads. */
export const completeReceipt = async (context: Context, pending: ReceiptRow) => {
  if (pending.status === 'completed') throw new Refusal(409, texts.already_completed)
  await holdBooks(context)
  const date = now(context)
  const [record] = await updateAll(context, receiptRecord, [pending], { status: 'completed', completed_at: date })
  const order = await orderOf(context, pending)
  await postOverheads(context, { ...pending, completed_at: date }, order)
  const { warehouse_id } = order
  await moveWhatIsOpen(context, receiptReference(pending.id), { warehouse_id, date, against: 'production' })
  return record
}

/** Removes the goods from the stock, if they are still there, and cancels the booking of the overheads. */
export const takeBackReceipt = async (context: Context, { id }: ReceiptRow) => {
  await cancelAutomaticNote(context, receiptReference(id))
  await unpostJournal(context, receiptReference(id))
  await context.db.delete(receipts).where(eq(receipts.id, id))
}

const ofOrders = (where: ReturnType<typeof sql>) =>
  sql`${receipts.order_id} in (select id from ${orders} where ${where})`

const receiptResource = resource(`${path}/receipts`, receiptRecord, {
  methods: ['list', 'get', 'delete'],
  fields: [],
  filters: ['id', 'order_id'],
  where: {
    date_range: (range, context) => during(receipts.created_at, range, context),
    search: text => {
      const titled = matches([orders.title], text)
      return titled && ofOrders(sql`${titled}`)
    },
    good_id: (ids, { db }) => {
      const made = equals(goods.item_id, ids)
      return made && inArray(receipts.order_id, db.select({ id: goods.order_id }).from(goods).where(made))
    },
  },
  rights: { view: 'prod_view_receipts', delete: 'prod_delete_receipts' },
  async remove(context, receipt) {
    const order = await orderOf(context, receipt)
    if (isReviewed(order.status)) throw new Refusal(409, texts.reviewed)
    await takeBackReceipt(context, receipt)
    await changeOrder(context, order, { status: 'running', finished_at: null })
  },
})

const complete = put(
  `${path}/receipts/{id}`,
  async context => {
    const receipt = await receiptResource.row(context, context.params.id, 'update')
    return done(context, 'updated', await completeReceipt(context, receipt))
  },
  { can: 'prod_complete_receipts' },
)

export default [...receiptResource, complete]
