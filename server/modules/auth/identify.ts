import { and, eq, gt } from 'drizzle-orm'
import type { Context } from '../../core/context'
import type { ServerText } from '../../core/texts'
import { identifyApiClient } from '../api/identify'
import { isAddressAllowed } from '../settings/secure-access'
import { memberRecord } from '../team/members'
import { withEffectiveRights } from '../team/rights'
import { members, permissionSets } from '../team/tables'
import { takeCode } from './codes'
import { portal } from './portal'
import { renewSession, startSession } from './sessions'
import { sessions, users } from './tables'
import { hashToken } from './tokens'
import { fullName, userRecord } from './users'

/** Makes a user the one who asks, with the rights that the user has; or answers why the user may not come in. */
export const actAs = async (context: Context, user_id: number): Promise<ServerText | undefined> => {
  // One query, because every request asks this.
  const [found] = await context.db
    .select({ user: users, member: members, permission_set: permissionSets })
    .from(users)
    .leftJoin(members, eq(members.user_id, users.id))
    .leftJoin(permissionSets, eq(permissionSets.id, members.permission_set_id))
    .where(eq(users.id, user_id))
  if (!found?.user.active) return 'account_inactive'
  const { user, member, permission_set } = found
  const name = fullName(user)
  if (member) {
    if (!member.activated || member.deleted_at) return 'account_inactive'
    if (!member.is_owner && !(await isAddressAllowed(context, member.id))) return 'address_refused'
    const effective = withEffectiveRights({ ...member, permission_set })
    const keys = new Set(Object.values(effective.permissions).flat())
    context.member = { ...effective, name }
    context.can = (...wanted) => member.is_owner || wanted.some(key => keys.has(key))
  } else context.customer = await portal().customerOf(context, user_id)
  context.user = { ...user, name, password: null }
}

export const ownerUserId = async ({ db }: Context) =>
  (await db.select().from(members).where(eq(members.is_owner, true)).orderBy(members.id)).at(0)?.user_id

/** The caller in full, as the client keeps him. */
export const caller = async (context: Context) => {
  const { user, member, customer } = context
  const found = member && (await memberRecord.find(context, member.id))
  return {
    user: user && (await userRecord.find(context, user.id)),
    member: found ? withEffectiveRights(found) : null,
    customer: customer ? await portal().ownRecord(context, customer.id) : null,
  }
}

/** Finds who is asking by the session token; without a valid one the request goes on as a visitor's. */
export const identify = async (context: Context) => {
  const { db, token } = context
  if (!token) return
  if (token.startsWith('Basic ')) return identifyApiClient(context, token)
  const [session] = await db
    .select()
    .from(sessions)
    .where(and(eq(sessions.token_hash, hashToken(token)), gt(sessions.expires_at, new Date())))
  if (!session || (await actAs(context, session.user_id))) return
  context.session = session
  await renewSession(context, session)
}

/** The token of a link is good for one use: it becomes a session of this browser's own. */
export const acceptTransfer = async (context: Context) => {
  const code = context.token && (await takeCode(context, 'transfer', context.token))
  if (!code || !code.user_id || (await actAs(context, code.user_id))) return
  return startSession(context, code.user_id)
}
