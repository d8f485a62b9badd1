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

/**
 * What happens when somebody clicks on a notification. The names are those of client routes and notification
 * components.
 */
export interface NotificationAction {
  type: 'click'
  route?: string
  params?: Record<string, string | number>
  /** The component that opens in a dialog. */
  modal?: string
  /** The component that opens in the panel of the bell. */
  component?: string
  /** The data that the component gets. */
  context?: unknown
}

type Action = Omit<NotificationAction, 'type'>

interface Notice {
  /** Words appear in the reader's own language. A text that somebody has typed stays as it is. */
  body: Words | string
  action?: Action
}

/** An action as notifications hold it. */
export const storedAction = (action: Action) => JSON.stringify({ type: 'click', ...action })

/** Sends a notification to users, by their user ids. Those who are logged in see it at once. */
export const notify = async (context: Context, userIds: number[], { body, action }: Notice) => {
  if (!userIds.length) return
  const text = action && storedAction(action)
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

/** The same by member ids. Members who have left the company get nothing. */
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
