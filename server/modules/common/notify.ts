import { notificationChannelName, privateChannel } from '@contract/realtime'
import { and, inArray, isNull } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { publish } from '../../core/realtime'
import { say, type Words } from '../../core/texts'
import { pushTo } from '../auth/devices'
import { languagesOf } from '../auth/language'
import { members } from '../team/tables'
import { notificationRecord } from './notifications'
import { notifications } from './tables'

/** What a click on a notification does; names are those of client routes and of notification components. */
export interface NotificationAction {
  type: 'click'
  route?: string
  params?: Record<string, string | number>
  /** Shown in a dialog. */
  modal?: string
  /** Shown in the panel of the bell. */
  component?: string
  /** Handed to the component. */
  context?: unknown
}

interface Notice {
  /** Everybody reads words in his own language. A text that somebody has typed stays as it is. */
  body: Words | string
  action?: Omit<NotificationAction, 'type'>
}

/** Tells users, by their user ids, that something has happened: at once where they are logged in. */
export const notify = async (context: Context, userIds: number[], { body, action }: Notice) => {
  if (!userIds.length) return
  const text = action && JSON.stringify({ type: 'click', ...action })
  const inBoth = typeof body === 'string' ? { en: body, ar: body } : { en: say('en', body), ar: say('ar', body) }
  const rows = await context.db
    .insert(notifications)
    .values([...new Set(userIds)].map(user_id => ({ user_id, body: inBoth, action: text })))
    .returning()
  const languageOf = await languagesOf(context, userIds)
  const records = (await notificationRecord.complete(context, rows)).map(record => ({
    ...record,
    body: inBoth[languageOf(record.user_id)],
  }))
  const message = { title: context.tenant.name, data: { action: text ?? '' } }
  await pushTo(context, new Map(records.map(({ user_id, body }) => [user_id, { ...message, body }])))
  context.afterCommit(() => {
    for (const record of records) {
      const channel = notificationChannelName(context.tenant.public_key, record.user_id)
      void publish(privateChannel(channel), 'notification', record)
    }
  })
}

/** The same by member ids. Who has left the company is told nothing. */
export const notifyMembers = async (context: Context, ids: number[], notice: Notice) => {
  const told = await context.db
    .select({ user_id: members.user_id })
    .from(members)
    .where(and(inArray(members.id, ids), isNull(members.deleted_at)))
  await notify(
    context,
    told.map(({ user_id }) => user_id),
    notice,
  )
}
