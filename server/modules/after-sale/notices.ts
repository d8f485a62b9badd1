import { modelClass } from '@contract/models'
import { and, eq, ne } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { onRecordEvent } from '../../core/events'
import { filled, type Words } from '../../core/texts'
import { notify } from '../common/notify'
import { stockTransactions, type Note } from '../stock/tables'
import { activeMembers } from '../team/access'
import { withOneApp, withOneRight } from '../team/staff'
import { members } from '../team/tables'
import { repairs, serviceRequests, type RequestRow } from './tables'
import { texts } from './texts'

type Served = Pick<RequestRow, 'id' | 'representative_id'>

/** Each of these notifications opens its service order, by a component of the bell. */
const tell = async (context: Context, userIds: number[], text: Words, modal: string, request: number) =>
  notify(context, userIds, {
    body: filled(text, { number: request }),
    action: { modal, context: { id: request } },
  })

/** Whoever does something himself need not be told. */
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

/** Those who may confirm spare parts learn that some wait for it. */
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

/** The storekeeper hands out the parts of a repair, or denies them, by its note. */
onRecordEvent(async (context, { name, table, record, changes }) => {
  if (table !== stockTransactions || record.reference_type !== modelClass.afsServiceRequest) return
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
