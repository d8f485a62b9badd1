/*
 * Serves the logged-in user's notifications: list, single fetch, a count of unseen ones and a
 * route that marks one as seen. The condition `own` runs through all of these, so another user's
 * notification counts as not found.
 */
import { and, count, desc, eq, isNull } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { put } from '../../core/endpoint'
import { asId } from '../../core/query'
import { record } from '../../core/record'
import { notFound } from '../../core/refusal'
import { resource } from '../../core/resource'
import { notifications } from './tables'

const path = 'modules/common/resources/notifications'

type Row = typeof notifications.$inferSelect

export const notificationRecord = record(notifications, {
  body: ({ locale }, rows: Row[]) => rows.map(({ body }) => body[locale]),
  seen: (_, rows: Row[]) => rows.map(({ seen_at }) => seen_at !== null),
})

const own = ({ user }: Context) => eq(notifications.user_id, user!.id)

const unseenCount = async (context: Context) => {
  // A count without grouping gives one row even when nothing matches, so this yields 0 for a user
  // without notifications.
  const [{ unseen_count }] = await context.db
    .select({ unseen_count: count() })
    .from(notifications)
    .where(and(own(context), isNull(notifications.seen_at)))
  return { unseen_count }
}

const read = async (context: Context) => {
  const id = asId(context.params.id)
  if (!id) throw notFound()
  const mine = and(eq(notifications.id, id), own(context))
  // A second read matches no row here, which keeps the time of the first. That is no error: the
  // select below decides between the record and a 404.
  await context.db
    .update(notifications)
    .set({ seen_at: new Date() })
    .where(and(mine, isNull(notifications.seen_at)))
  const [data] = await notificationRecord.select(context, mine)
  if (!data) throw notFound()
  return { data }
}

export default [
  ...resource(path, notificationRecord, {
    for: 'user',
    methods: ['list', 'get'],
    fields: [],
    scope: own,
    order: [desc(notifications.created_at), desc(notifications.id)],
    extra: unseenCount,
  }),
  put(`${path}/{id}/read`, read, { for: 'user' }),
]
