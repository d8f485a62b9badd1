/*
 * Sends notifications to the members assigned to one warehouse. tellMembers prepares the text for
 * goods that move between two warehouses and hands it to tellWarehouse, which looks up the
 * recipients and passes them to notify. The text travels as a function, so the warehouse names are
 * read only after a recipient was found.
 */
import { and, eq, inArray, ne } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { filled, type Words } from '../../core/texts'
import { notify, type NotificationAction } from '../common/notify'
import { warehouses } from '../stock/tables'
import { members } from '../team/tables'
import { warehouseMembers } from './tables'
import type { texts } from './texts'

/** Informs the members of a warehouse, except the caller. */
export const tellWarehouse = async (
  context: Context,
  warehouse_id: number,
  bodyOf: () => Words | Promise<Words>,
  action: Omit<NotificationAction, 'type'>,
) => {
  const { db, member } = context
  const told = await db
    .select({ user_id: members.user_id })
    .from(warehouseMembers)
    .innerJoin(members, eq(members.id, warehouseMembers.member_id))
    .where(and(eq(warehouseMembers.warehouse_id, warehouse_id), ne(members.id, member!.id)))
  if (!told.length) return
  await notify(
    context,
    told.map(({ user_id }) => user_id),
    { body: await bodyOf(), action },
  )
}

/** Informs them about goods that move between two warehouses. */
export const tellMembers = (
  context: Context,
  warehouse_id: number,
  { text, from, to }: { text: typeof texts.requested; from: number; to: number },
  action: Omit<NotificationAction, 'type'>,
) => {
  const ends = async () => {
    const found = await context.db
      .select()
      .from(warehouses)
      .where(inArray(warehouses.id, [from, to]))
    // Rows come back in no fixed order, hence the search by id. An id without a warehouse would
    // throw here, so both ends have to exist.
    const nameOf = (id: number) => found.find(end => end.id === id)!.name
    return filled(text, { from: nameOf(from), to: nameOf(to) })
  }
  return tellWarehouse(context, warehouse_id, ends, action)
}
