/*
 * Serves the stock notes of warehouses: listing, showing, creating, changing and deleting them.
 * Reading goes through `shown`, whose scope limits the notes to those the caller may see. Creating
 * and changing turn the request into a `StockMove` and pass it to `makeNote`, which checks rights
 * and hands it to `moveStock`. A stored note must first get through `changeable`, which refuses
 * automatic and billed notes, and deletion takes that path too.
 */
import { modelClass } from '@contract/models'
import { transactionRight } from '@contract/stock-transactions'
import { isTruthy } from '@contract/values'
import { and, desc, eq, inArray, isNull, not, or, sql } from 'drizzle-orm'
import { done } from '../../core/answers'
import { isNumbered, storedDocument } from '../../core/branch-numbers'
import type { Context } from '../../core/context'
import { asDay } from '../../core/dates'
import { del, get, post, put } from '../../core/endpoint'
import { readInput } from '../../core/input'
import { linesOf, takingLines } from '../../core/lines'
import { asId, asNumber } from '../../core/query'
import { forbidden, invalid, notFound, Refusal } from '../../core/refusal'
import { during, equals, refuseChanged, resource } from '../../core/resource'
import { holdBooks } from '../books'
import { deleteStock, moveStock, openGoodsOf, type StockLine, type StockMove } from '../stock'
import { stockLines, stockTransactions, warehouses, type Note } from '../stock/tables'
import { byLedMembers } from '../team/access'
import { base, hasApp, inBranch, mustWorkIn, worksIn } from './access'
import { tellMembers } from './notices'
import { isBilled, targetColumns, transactionRecord } from './record'
import { texts } from './texts'

export const transactionsPath = `${base}/transactions`
const notes = stockTransactions
const readers = { app: ['wsm' as const, 'pms' as const, 'afs' as const] }

/** Notes of the caller's team and of his warehouses, and the types of notes that he needs for other work. */
const visibleNotes = (context: Context) => {
  const ofTeam = byLedMembers(context, notes.operator_id, [])
  const inWarehouses = or(worksIn(context, notes.warehouse_id), worksIn(context, notes.target_warehouse_id))
  const open = or(
    ofTeam,
    hasApp(context, 'wsm') ? inWarehouses : undefined,
    context.can('pms_invoices_create') ? eq(notes.type, 'receiving_note') : undefined,
    hasApp(context, 'afs') ? eq(notes.type, 'delivery_note') : undefined,
  )
  // Without a team condition there is no restriction at all. The check is needed because `or`
  // skips undefined parts, and would otherwise narrow such a caller to the remaining conditions.
  return ofTeam && open
}

/**
 * A transfer is found from both of its ends. `all_warehouses` wins over a given warehouse.
 */
const ofWarehouse = (id: unknown, { query }: Context) =>
  isTruthy(query.all_warehouses) ? undefined : or(equals(notes.warehouse_id, id), equals(notes.target_warehouse_id, id))

/**
 * Without `target_type` the id is compared with every target column, so 7 finds notes for
 * different kinds of targets that share this id. An unknown type matches no column and gives an
 * empty result instead of an unfiltered one.
 */
const ofTarget = (id: unknown, { query }: Context) => {
  const names = Object.entries(targetColumns).filter(([type]) => type === (query.target_type || type))
  return names.length ? or(...names.map(([, name]) => equals(notes[name], id))) : sql`false`
}

const withItem = (id: unknown, { db }: Context) => {
  const ofItem = equals(stockLines.item_id, id)
  // A subquery instead of a join, so a note with the item on two lines is listed once.
  return ofItem && inArray(notes.id, db.select({ id: stockLines.transaction_id }).from(stockLines).where(ofItem))
}

const shown = resource(transactionsPath, transactionRecord, {
  ...readers,
  methods: ['list', 'get'],
  fields: [],
  scope: visibleNotes,
  narrowed: 'operator_id',
  filters: ['type', 'state', 'sales_order_id', 'reference_type', 'reference_id'],
  where: {
    search: text => isNumbered(notes, text),
    warehouse_id: ofWarehouse,
    target_id: ofTarget,
    item_id: withItem,
    date_range: (range, context) => during(notes.day, range, context),
    /** Notes that can still take the document of their goods. */
    without_document: wanted =>
      isTruthy(wanted) ? and(isNull(notes.reference_id), isNull(notes.sales_order_id), not(isBilled())) : undefined,
  },
  order: [desc(notes.day), desc(notes.id)].map(order => sql`${order}`),
})

const answered = async (context: Context, note: Note) => (await transactionRecord.complete(context, [note]))[0]

/** Notes are numbered within their branch. So a number is searched in the branch of the given warehouse. */
const idOfNumber = async ({ db, params, query }: Context) => {
  // `is distinct from` also lets through notes without a reference. With `<>` the comparison with
  // null would drop them.
  const unbilled = and(not(isBilled()), sql`${notes.reference_type} is distinct from ${modelClass.pmsInvoice}`)
  // The join is on the branch, so the note may belong to another warehouse of the same branch than
  // the given one.
  const [found] = await db
    .select({ id: notes.id })
    .from(notes)
    .innerJoin(warehouses, eq(warehouses.branch_id, notes.branch_id))
    .where(
      and(
        eq(warehouses.id, asId(query.warehouse_id) ?? 0),
        eq(notes.display_id, asId(params.id) ?? 0),
        isTruthy(query.no_pms_reference) ? unbilled : undefined,
      ),
    )
  return found?.id
}

const show = async (context: Context) => {
  // `idOfNumber` checks no access. The note is loaded through `shown` afterwards, which carries
  // the scope.
  const id = isTruthy(context.query.branched_id) ? await idOfNumber(context) : context.params.id
  return { data: await answered(context, await shown.row(context, id)) }
}

/**
 * Checks the warehouse of the note, not the target of a transfer.
 */
const mayMake = async (context: Context, { type, warehouse_id }: Pick<Note, 'type' | 'warehouse_id'>) => {
  if (!context.can(transactionRight(type))) throw forbidden()
  await mustWorkIn(context, warehouse_id)
}

/** Creates or changes a note by hand. The caller needs the right for its type and must work in its warehouse. */
export const makeNote = async (context: Context, move: StockMove, before?: Note) => {
  await mayMake(context, move)
  // A caller who may not see costs cannot set them either: what he sent is replaced with null.
  // When a change brings no lines, they stay undefined.
  const costs = context.can('wsm_view_transactions_costs')
  const lines = move.lines?.map(line => (costs ? line : { ...line, cost: null }))
  const note = await moveStock(context, { ...move, id: before?.id, lines })
  // Members are told when the note becomes completed, not at later changes. A pending transfer
  // gives its notice once its state is set to completed.
  if (note.target_warehouse_id && note.state === 'completed' && before?.state !== 'completed') {
    const notice = { text: texts.transferred, from: note.warehouse_id, to: note.target_warehouse_id }
    await tellMembers(context, notice.to, notice, { modal: 'WsmTransactionNotification', context: note.id })
  }
  return note
}

/** The note in the path, if the caller may change it by hand. */
const changeable = async (context: Context) => {
  // This comes before the note is read, so that the checks below see the note as it is after this
  // call. Keep the order.
  await holdBooks(context)
  const note = await shown.row(context, context.params.id)
  await mayMake(context, note)
  if (note.automatic) throw new Refusal(409, texts.automatic)
  if (await context.db.$count(notes, and(eq(notes.id, note.id), isBilled()))) throw new Refusal(409, texts.billed)
  return note
}

/**
 * `cost` is not among the fields, so a cost can only be sent as `custom_cost`. An empty one leaves
 * the cost of the line alone, while text that is no number is refused by `check`.
 */
const sentLines = linesOf(stockLines, 'transaction_id', {
  fields: ['item_id', 'source_line_id', 'quantity', 'serial_numbers', 'expires_at', 'section_id', 'level'],
  required: true,
  complete(_, line, { custom_cost }) {
    // Blank entries are dropped: `[' A1 ', '']` becomes `['A1']`.
    line.serial_numbers = line.serial_numbers.map(serial => String(serial).trim()).filter(Boolean)
    line.cost = asNumber(custom_cost) ?? line.cost
  },
  check: (_, _line, { custom_cost }) =>
    (custom_cost ?? '') !== '' && asNumber(custom_cost) === undefined ? { custom_cost: 'wrong' } : undefined,
})

/** Requests identify a line by the id of its item. */
const readLines = (context: Context, sent: unknown): Promise<StockLine[]> =>
  sentLines.read(context, 'items', Array.isArray(sent) ? sent.map(line => ({ item_id: line?.id, ...line })) : sent)

const head = ['type', 'warehouse_id', 'date', 'notes', 'related_id', 'reference_type', 'reference_id'] as const

const readMove = async (context: Context, before?: Note): Promise<StockMove> => {
  const { body } = context
  // An empty date is not read at all, which leaves `date` and `day` undefined.
  const sent = [...head, 'sales_order_id'].filter(name => name !== 'date' || body.date)
  const values = (await readInput(context, notes, sent, body, { partial: !!before })) as Partial<Note>
  // Sent values win over the stored ones. `changeable` has checked the old type and warehouse, and
  // `makeNote` checks these, so moving a note from warehouse 3 to 5 requires working in both.
  const { type, warehouse_id } = { ...before, ...values } as Note
  const { reference_type, reference_id, sales_order_id, related_id, date } = values
  if (body.target_id && !asId(body.target_id)) throw invalid({ target_id: 'wrong' })

  const document = reference_type && reference_id ? { type: reference_type, id: reference_id } : undefined
  const order = sales_order_id ? { type: modelClass.salesOrder, id: sales_order_id } : undefined
  // Undefined stands for what the request left out, and null for a target that was emptied. If
  // both a document and a sales order are sent, the document is taken.
  return {
    type,
    warehouse_id,
    date,
    related_id,
    notes: values.notes,
    day: date && asDay(body.date, context),
    // A stored note always keeps its document. Otherwise another note could be created for the same goods.
    reference: before && (before.reference_id || before.sales_order_id) ? undefined : (document ?? order),
    target_id: body.target_id === undefined ? undefined : (asId(body.target_id) ?? null),
    lines: before && body.items === undefined ? undefined : await readLines(context, body.items),
  }
}

/** What the next note of a document can move, for the form of that note. */
const showOpenGoods = async (context: Context) => {
  // A sales order goes before a reference. A missing or unreadable id becomes 0, which selects the
  // reference.
  const { reference_type, reference_id, sales_order_id } = context.query
  const order = { type: modelClass.salesOrder, id: asId(sales_order_id) ?? 0 }
  const open = await openGoodsOf(
    context,
    order.id ? order : { type: String(reference_type), id: asId(reference_id) ?? 0 },
  )
  // The needed right depends on the type of the next note, which is known only after the goods are
  // found. A document with nothing open gives an empty list, not a refusal.
  if (open && !context.can(transactionRight(open.type))) throw forbidden()
  return { data: open?.goods ?? [] }
}

const create = async (context: Context) =>
  storedDocument(context, 'created', notes, await answered(context, await makeNote(context, await readMove(context))))

/**
 * Wraps a change of a stored note. `change` runs after the note has passed its checks and returns
 * just what differs, while type and warehouse come from the stored note unless it returns them
 * too.
 */
const changing =
  (change: (context: Context, note: Note) => Promise<Partial<StockMove>>) => async (context: Context) => {
    const before = await changeable(context)
    refuseChanged(context.body, before)
    const move = { type: before.type, warehouse_id: before.warehouse_id, ...(await change(context, before)) }
    return storedDocument(context, 'updated', notes, await answered(context, await makeNote(context, move, before)))
  }

const changeState = changing(async ({ body: { value } }) => {
  if (value !== 'pending' && value !== 'completed') throw invalid({ state: 'wrong' })
  return { state: value }
})

const changeQuantity = changing(async (context, { id }) => {
  const lines = await sentLines.stored(context, id)
  // The path names an item, not a line, so an item on two lines is ambiguous and refused.
  const [line, twin] = lines.filter(({ item_id }) => item_id === asId(context.params.item_id))
  if (!line) throw notFound()
  if (twin) throw new Refusal(409, texts.several_lines)
  line.quantity = asNumber(context.body.qty) ?? 0
  // Keeps the first serial numbers up to the new quantity: three serials and a quantity of 2 leave
  // the first two. A larger quantity adds none.
  line.serial_numbers = line.serial_numbers.slice(0, line.quantity)
  // The rest of the line is worth its part.
  line.worth = null
  // The whole list goes back, with the one line changed in place.
  return { lines }
})

const remove = async (context: Context) => {
  await deleteStock(context, (await changeable(context)).id)
  return done(context, 'deleted')
}

const one = `${transactionsPath}/{id}`
const accepted = takingLines('items', 'serial_numbers')

/**
 * The routes that change or delete a stored note go through `changeable`, and creation is checked
 * in `makeNote`. A new route that writes needs one of these paths, because `shown` only offers
 * reading.
 */
export default [
  inBranch(query => (query.warehouse_id || isTruthy(query.all_warehouses)) && 'all')(shown.endpoints.list),
  get(`${base}/open-goods`, showOpenGoods, readers),
  get(one, show, readers),
  post(transactionsPath, create, accepted),
  put(one, changing(readMove), accepted),
  put(`${one}/state`, changeState),
  put(`${one}/items/{item_id}/qty`, changeQuantity),
  del(one, remove),
]
