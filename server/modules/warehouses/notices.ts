import { and, eq, inArray, ne } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { filled, say } from '../../core/texts'
import { notify, type NotificationAction } from '../common/notify'
import { warehouses } from '../stock/tables'
import { members } from '../team/tables'
import { warehouseMembers } from './tables'
import type { texts } from './texts'

/** Tells the members of a warehouse, but for the caller, of goods between two warehouses. */
export const tellMembers = async (
  context: Context,
  warehouse_id: number,
  { text, from, to }: { text: typeof texts.requested; from: number; to: number },
  action: Omit<NotificationAction, 'type'>,
) => {
  const { db, member, locale } = context
  const told = await db
    .select({ user_id: members.user_id })
    .from(warehouseMembers)
    .innerJoin(members, eq(members.id, warehouseMembers.member_id))
    .where(and(eq(warehouseMembers.warehouse_id, warehouse_id), ne(members.id, member!.id)))
  if (!told.length) return
  const ends = await db
    .select()
    .from(warehouses)
    .where(inArray(warehouses.id, [from, to]))
  const nameOf = (id: number) => ends.find(end => end.id === id)!.name
  const body = say(locale, filled(text, { from: nameOf(from), to: nameOf(to) }))
  await notify(
    context,
    told.map(({ user_id }) => user_id),
    { body, action },
  )
}
