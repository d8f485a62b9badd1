import { and, eq, gt, sql } from 'drizzle-orm'
import { createHash } from 'node:crypto'
import type { Context, SessionMember, SessionUser } from '../../core/context'
import { memberRecord, withEffectiveRights } from '../team/members'
import { members } from '../team/tables'
import { sessions } from './tables'
import { userRecord } from './users'

export const hashToken = (token: string) => createHash('sha256').update(token).digest('hex')

/** Finds who is asking by the session token; without a valid one the request goes on as a visitor's. */
export const identify = async (context: Context, token?: string) => {
  if (!token) return
  const { db } = context
  const [session] = await db
    .select()
    .from(sessions)
    .where(and(eq(sessions.token_hash, hashToken(token)), gt(sessions.expires_at, new Date())))
  const user = session && (await userRecord.find(context, session.user_id))
  if (!user?.active) return
  context.session = session
  context.user = user as SessionUser
  const [found] = await memberRecord.select(
    context,
    sql`${members.user_id} = ${user.id} and ${members.activated} and ${members.deleted_at} is null`,
  )
  if (!found) return
  const member = withEffectiveRights(found)
  context.member = member as unknown as SessionMember
  const keys = new Set(Object.values(member.permissions).flat())
  context.can = (...wanted) => found.is_owner || wanted.some(key => keys.has(key))
}
