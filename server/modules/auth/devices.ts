import { and, eq, gt, inArray, isNotNull } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { push, type PushMessage } from '../../core/push'
import { logFailure } from '../../core/start'
import { sessions } from './tables'

/** A device gets only messages of the user who logged in on it last. */
export const forgetDevice = ({ db }: Pick<Context, 'db'>, device_token: string) =>
  db.update(sessions).set({ device_token: null }).where(eq(sessions.device_token, device_token))

/** After the commit, sends each user's message to all devices on which he is logged in. */
export const pushTo = async (context: Context, messages: Map<number, PushMessage>) => {
  const { send } = push
  if (!send || !messages.size) return
  const { db, database, tenant, afterCommit } = context
  const devices = await db
    .selectDistinct({ user_id: sessions.user_id, token: sessions.device_token })
    .from(sessions)
    .where(
      and(
        inArray(sessions.user_id, [...messages.keys()]),
        isNotNull(sessions.device_token),
        gt(sessions.expires_at, new Date()),
      ),
    )
  const deliver = async ({ user_id, token }: (typeof devices)[number]) => {
    const reached = await send(token!, messages.get(user_id)!)
    if (!reached) await database.tenant(tenant.id, inner => forgetDevice({ db: inner }, token!))
  }
  // The caller does not wait for the push service.
  afterCommit(() => {
    for (const device of devices) void deliver(device).catch(error => logFailure('push', error))
  })
}
