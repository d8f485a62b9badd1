import { and, eq, lt, ne } from 'drizzle-orm'
import { rememberCaller } from '../../core/acquaintances'
import type { Context } from '../../core/context'
import { forgetDevice } from './devices'
import { authCodes, sessions, users } from './tables'
import { hashToken, newToken } from './tokens'

const hour = 3_600_000
const newExpiry = () => new Date(Date.now() + 30 * 24 * hour)

/** Logs a user in and returns the token. The token itself is not stored. */
export const startSession = async ({ db, body, address }: Context, user_id: number) => {
  const token = newToken()
  const device_token = typeof body.device_token === 'string' && body.device_token ? body.device_token : null
  if (device_token) await forgetDevice({ db }, device_token)
  await db.delete(sessions).where(lt(sessions.expires_at, new Date()))
  await db.insert(sessions).values({
    user_id,
    token_hash: hashToken(token),
    device_token,
    expires_at: newExpiry(),
  })
  rememberCaller({ address, token, user: { id: user_id } })
  return token
}

/** A session ends after a month without use. */
export const renewSession = async ({ db }: Context, { id, last_used_at }: typeof sessions.$inferSelect) => {
  if (last_used_at.getTime() > Date.now() - hour) return
  await db.update(sessions).set({ last_used_at: new Date(), expires_at: newExpiry() }).where(eq(sessions.id, id))
}

/** Logs a user out everywhere. His phone then hears of nothing more. */
export const endSessions = ({ db }: Context, user_id: number) =>
  db.delete(sessions).where(eq(sessions.user_id, user_id))

/** Logs out everybody who knows the old password. Only the session that changes it stays. */
export const storePassword = async ({ db, session }: Context, user_id: number, hash: string) => {
  await db.update(users).set({ password: hash }).where(eq(users.id, user_id))
  await db.delete(sessions).where(and(eq(sessions.user_id, user_id), ne(sessions.id, session?.id ?? 0)))
  await db.delete(authCodes).where(eq(authCodes.user_id, user_id))
}
