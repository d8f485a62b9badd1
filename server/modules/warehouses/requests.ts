/*
 * Manages requests for goods from one warehouse to another, from entry to delivery. Saving a
 * request informs the warehouse that is asked for the goods; completing it creates a transfer note
 * and stores the id of that note in the request. This link leads back as well: when the note is
 * canceled, the event handler finds its requests and sets them to pending. A completed request can
 * no longer be edited or completed again until that happens.
 */
import { isTruthy } from '@contract/values'
import { and, eq, isNull, or } from 'drizzle-orm'
import { done } from '../../core/answers'
import type { Context } from '../../core/context'
import { put } from '../../core/endpoint'
import { onEventOf } from '../../core/events'
import { linesOf } from '../../core/lines'
import { one, outside, record, type RecordFrom } from '../../core/record'
import { Refusal } from '../../core/refusal'
import { during, enteredBy, resource } from '../../core/resource'
import { updateRow } from '../../core/rows'
import { holdBooks } from '../books'
import { shortItem } from '../items'
import { stockTransactions, warehouses } from '../stock/tables'
import { texts as stockTexts } from '../stock'
import { shortMember } from '../team/members'
import { base, isWarehouse, mustWorkIn, permittedIn, worksIn } from './access'
import { tellMembers } from './notices'
import { shortWarehouse } from './record'
import { stockRequestItems, stockRequests } from './tables'
import { texts } from './texts'
import { makeNote } from './transactions'

const path = `${base}/requests`
/**
 * Named after the way of the goods: the source is asked and sends, the destination receives.
 */
const { from_warehouse_id: source, to_warehouse_id: destination } = stockRequests

const items = linesOf(stockRequestItems, 'request_id', {
  fields: ['item_id', 'quantity'],
  required: true,
  // So 0.001 is the smallest quantity accepted, while 0 and 1,000,000,000 are both refused.
  check: (_, { quantity }) => (quantity >= 0.001 && quantity < 1e9 ? undefined : { quantity: 'wrong' }),
})

/** A request can be changed by the member who created it and by the requested warehouse. */
const concerning = (context: Context) => or(eq(stockRequests.member_id, context.member!.id), worksIn(context, source))

const requestRecord = record(stockRequests, {
  from_warehouse: one('from_warehouse_id', () => shortWarehouse),
  to_warehouse: one('to_warehouse_id', () => shortWarehouse),
  member: one('member_id', () => shortMember),
  items: items.field({ item: one('item_id', () => shortItem) }),
  is_of_others: outside(stockRequests, concerning),
  is_served_by_others: outside(stockRequests, context => worksIn(context, source)),
})
export type WsmRequest = RecordFrom<typeof requestRecord>

const mayRequestFrom = (context: Context, id: number) =>
  isWarehouse(context, id, permittedIn(context, warehouses.id, 'request_items'))

/**
 * The author passes at once, and others have to work in the warehouse that sends. Working in the
 * destination is not enough, although it lets a member see the request.
 */
const mustBeConcerned = async (
  context: Context,
  { member_id, from_warehouse_id }: typeof stockRequests.$inferSelect,
) => {
  if (member_id !== context.member!.id) await mustWorkIn(context, from_warehouse_id)
}

const requests = resource(path, requestRecord, {
  fields: ['from_warehouse_id', 'to_warehouse_id'],
  lines: { items },
  scope: context => or(concerning(context), worksIn(context, destination)),
  filters: ['id', 'status'],
  where: {
    date_range: (range, context) => during(stockRequests.created_at, range, context),
    // An undefined condition leaves the list as it is, so a false value does not turn the filter
    // around.
    warehouse_restrict: (wanted, context) => (isTruthy(wanted) ? worksIn(context, source) : undefined),
  },
  complete: enteredBy('member_id'),
  async check(context, values, before) {
    if (before?.status === 'completed') throw new Refusal(409, texts.request_completed)
    // Judged by the stored row and not by the new values. Otherwise a member could gain the right
    // to a request by naming their own warehouse as its source.
    if (before) await mustBeConcerned(context, before)
    // An update may send only one of the two warehouses. If 3 is stored as the source and only a
    // destination of 3 is sent, the merged values still reveal that both are the same.
    const { from_warehouse_id: from, to_warehouse_id: to } = { ...before, ...values }
    // A new request has no earlier source, so it is checked too. Later edits need this permission
    // only if they change the source.
    if (from !== before?.from_warehouse_id && !(await mayRequestFrom(context, from!)))
      throw new Refusal(403, texts.may_not_request)
    if (from === to) return { to_warehouse_id: stockTexts.same_warehouse }
  },
  async saved(context, { id, from_warehouse_id: from, to_warehouse_id: to }, _body, before) {
    // Changes to quantities or to the destination inform nobody; a new source does.
    if (from === before?.from_warehouse_id) return
    await tellMembers(
      context,
      from,
      { text: texts.requested, from, to },
      { modal: 'WsmRequestNotification', context: { id } },
    )
  },
  async remove(context, request) {
    await mustBeConcerned(context, request)
    await context.db.delete(stockRequests).where(eq(stockRequests.id, request.id))
  },
})

// Goods whose transfer is taken back are wanted again.
onEventOf(stockTransactions, async (context, { record: { id, state } }) => {
  if (state !== 'canceled') return
  // The link is cleared together with the status, so a repeated event for the same note finds
  // nothing to reopen.
  const sent = await context.db.select().from(stockRequests).where(eq(stockRequests.transaction_id, id))
  for (const request of sent)
    await updateRow(context, requestRecord, request, { status: 'pending', transaction_id: null })
})

/** Only for data from before 2026-12-30: requests stayed completed when their transfer was deleted. */
export const reopenRequests = ({ db }: Context) =>
  db
    .update(stockRequests)
    .set({ status: 'pending' })
    .where(and(eq(stockRequests.status, 'completed'), isNull(stockRequests.transaction_id)))

/** Sends the goods by a transfer. The caller counts as its author. */
const complete = async (context: Context) => {
  await holdBooks(context)
  const before = await requests.row(context, context.params.id, 'update')
  // Has to come before makeNote, or a completed request would send its goods a second time.
  if (before.status === 'completed') throw new Refusal(409, texts.request_completed)
  const transfer = await makeNote(context, {
    type: 'transfer_note',
    warehouse_id: before.from_warehouse_id,
    target_id: before.to_warehouse_id,
    lines: await items.stored(context, before.id),
  })
  // Both values belong together: without the id of the transfer, canceling it could not reopen the
  // request.
  const completed = { status: 'completed', transaction_id: transfer.id } as const
  return done(context, 'updated', await updateRow(context, requestRecord, before, completed))
}

export default [...requests, put(`${path}/{id}/complete`, complete)]
