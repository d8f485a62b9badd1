import { modelClass } from '@contract/models'
import { and, eq, ne } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { onEventOf } from '../../core/events'
import { filled, type Words } from '../../core/texts'
import { notify } from '../common/notify'
import { stockTransactions, type Note } from '../stock/tables'
import { activeMembers } from '../team/access'
import { withOneApp, withOneRight } from '../team/staff'
import { members } from '../team/tables'
import { repairs, serviceRequests, type RequestRow } from './tables'
import { texts } from './texts'

// Tells members of service orders and of the parts for repairs. Also stores the latest note of a repair's parts.

type Served = Pick<RequestRow, 'id' | 'representative_id'>

/** A click on the notification opens the service order. `modal` names a component in client/components/notifications/apps. */
const tell = async (context: Context, userIds: number[], text: Words, modal: string, request: number) =>
  notify(context, userIds, {
    body: filled(text, { number: request }),
    action: { modal, context: { id: request } },
  })

/** Tells the member who serves the order, unless he has done it himself. */
const tellRepresentative = async (context: Context, { id, representative_id }: Served, text: Words, modal: string) => {
  if (!representative_id || representative_id === context.member?.id) return
  const found = await context.db.select().from(members).where(eq(members.id, representative_id))
  await tell(
    context,
    found.map(({ user_id }) => user_id),
    text,
    modal,
    id,
  )
}

export const tellAssigned = (context: Context, request: Served) =>
  tellRepresentative(context, request, texts.assigned, 'AfsServiceAssignNotification')

/** Tells all members who may confirm spare parts that some are waiting. */
export const askToConfirm = async (context: Context, request: number) => {
  const found = await context.db
    .select({ user_id: members.user_id })
    .from(members)
    .where(
      and(
        activeMembers,
        withOneApp('afs'),
        withOneRight('afs_services_repair_spare_items_confirm'),
        ne(members.id, context.member!.id),
      ),
    )
  await tell(
    context,
    found.map(({ user_id }) => user_id),
    texts.parts_to_confirm,
    'AfsRepairSpareItemNotification',
    request,
  )
}

/** The storekeeper hands out the parts of a repair by completing their note, or denies them by canceling it. */
onEventOf(stockTransactions, async (context, { name, record, changes }) => {
  if (record.reference_type !== modelClass.afsServiceRequest) return
  const note = record as Note
  if (name === 'created')
    await context.db.update(repairs).set({ last_note_id: note.id }).where(eq(repairs.service_id, note.reference_id!))
  const text =
    note.state === 'completed' && (name === 'created' || changes.state)
      ? texts.parts_handed_out
      : note.state === 'canceled' && changes.state
        ? texts.parts_denied
        : undefined
  const [request] = text
    ? await context.db.select().from(serviceRequests).where(eq(serviceRequests.id, note.reference_id!))
    : []
  if (request) await tellRepresentative(context, request, text!, 'AfsServiceNotificationForm')
})
