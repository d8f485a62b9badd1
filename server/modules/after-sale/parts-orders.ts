/*
 * Offers two actions on the spare parts of a repair: `order` makes a pending delivery note for
 * them, and `receive` completes the notes that are pending. Both start from `openRequest` and
 * answer with the repair as it is afterwards.
 */
import { and, asc, eq } from 'drizzle-orm'
import { done } from '../../core/answers'
import type { Context } from '../../core/context'
import { post } from '../../core/endpoint'
import { invalid, Refusal } from '../../core/refusal'
import { filled } from '../../core/texts'
import { moveStock } from '../stock'
import { stockTransactions, type Note } from '../stock/tables'
import { makeNote, tellWarehouse, usualWarehouse } from '../warehouses'
import { repairPath } from './access'
import { partsStatusOf } from './parts-status'
import { openRequest, repairing, repairOf, shownRepair } from './repairs'
import { ofRequest } from './requests'
import { openParts, partLines, referenceTo } from './spare-parts'
import { texts } from './texts'

// Confirmed spare parts leave the stock in two steps: they are ordered, and the storekeeper hands them out.

/** Orders the confirmed parts. The pending delivery note reserves them until they are handed out. */
const order = async (context: Context) => {
  const request = await openRequest(context)
  const repair = await repairOf(context, request.id)
  // Denied parts may be ordered again. A repair without parts has no status and is refused, as are
  // parts that are unconfirmed, ordered or received.
  const status = (await partsStatusOf(context, [request.id])).get(request.id)
  if (!repair || !(status === 'confirmed' || status === 'denied')) throw new Refusal(409, texts.nothing_to_order)
  // The warehouse of the repair goes first, then the usual one; with neither, the caller has to
  // choose.
  const warehouse_id = repair.warehouse_id ?? (await usualWarehouse(context))?.id
  if (!warehouse_id) throw invalid({ warehouse_id: 'required' })
  // Only quantities still open are ordered, and `source_line_id` ties each line of the note to its
  // spare part.
  const open = await openParts(context, request.id, await partLines.stored(context, repair.id))
  const note = await moveStock(context, {
    type: 'delivery_note',
    warehouse_id,
    reference: referenceTo(request.id),
    state: 'pending',
    lines: open.map(({ part: { id, item_id }, quantity }) => ({ source_line_id: id, item_id, quantity })),
  })
  // The note must exist by now, since the notification carries its id.
  await tellWarehouse(context, warehouse_id, () => filled(texts.parts_ordered, { number: request.id }), {
    modal: 'WsmTransactionNotification',
    context: note.id,
  })
  return done(context, 'updated', await shownRepair(context, request))
}

/** Hands the ordered parts out, if the caller may do so in their warehouse. */
const receive = async (context: Context) => {
  // There may be several pending notes; they are completed one after the other, oldest first.
  const request = await openRequest(context)
  const pending: Note[] = await context.db
    .select()
    .from(stockTransactions)
    .where(and(ofRequest(request.id), eq(stockTransactions.state, 'pending')))
    .orderBy(asc(stockTransactions.id))
  if (!pending.length) throw new Refusal(409, texts.nothing_to_receive)
  // Type and warehouse are taken from the note itself, so only its state changes.
  for (const note of pending)
    await makeNote(context, { type: note.type, warehouse_id: note.warehouse_id, state: 'completed' }, note)
  return done(context, 'updated', await shownRepair(context, request))
}

/**
 * Both actions need the same right here; `receive` depends on `makeNote` for the right in the
 * warehouse.
 */
export default [
  post(`${repairPath}/order-parts`, order, { can: repairing }),
  post(`${repairPath}/receive-parts`, receive, { can: repairing }),
]
