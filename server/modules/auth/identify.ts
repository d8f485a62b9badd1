import { eq, getTableColumns, sql, type SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import type { Context } from '../../core/context'
import { rowsOf } from '../../core/database'
import type { ServerText } from '../../core/texts'
import { identifyApiClient } from '../api/identify'
import { isAddressAllowed, secureAccess } from '../settings/secure-access'
import { employeeOf, hasTarget } from '../team/employee'
import { memberRecord } from '../team/members'
import { withEffectiveRights } from '../team/rights'
import { members, permissionSets } from '../team/tables'
import { takeCode } from './codes'
import { rememberLanguage } from './language'
import { portal } from './portal'
import { logLogin } from './log'
import { renewSession, startSession } from './sessions'
import { sessions, users } from './tables'
import { hashToken } from './tokens'
import { fullName, userRecord } from './users'

const asRow = <T extends PgTable>(table: T, json: Record<string, unknown>) => {
  const read = ([name, column]: [string, PgColumn]) => [
    name,
    json[name] === null ? null : column.mapFromDriverValue(json[name]),
  ]
  return Object.fromEntries(Object.entries(getTableColumns(table)).map(read)) as T['$inferSelect']
}

interface Found extends Record<'session' | 'member' | 'permission_set', Record<string, unknown> | null> {
  user: Record<string, unknown>
  secure_access: unknown
}

/**
 * Finds the user of a session and everything that his rights depend on. Every request needs this, so it is one query.
 * It is written in SQL, because naming all columns by the query builder takes longer than finding the row.
 */
const findUser = async ({ db }: Context, session: SQL) => {
  const [found] = await rowsOf(
    db,
    sql<Found>`
      select to_json(session) as session, to_json(users) as user, to_json(members) as member,
        to_json(permission_sets) as permission_set, ${secureAccess} as secure_access
      from ${session} session join ${users} on users.id = session.user_id
      left join ${members} on members.user_id = users.id
      left join ${permissionSets} on permission_sets.id = permission_set_id`,
  )
  return (
    found && {
      ...found,
      user: asRow(users, found.user),
      member: found.member && asRow(members, found.member),
      permission_set: found.permission_set && asRow(permissionSets, found.permission_set),
    }
  )
}

const letIn = async (
  context: Context,
  found: Awaited<ReturnType<typeof findUser>>,
  { anywhere = false } = {},
): Promise<ServerText | undefined> => {
  if (!found?.user.active) return 'account_inactive'
  const { user, member, permission_set, secure_access } = found
  const name = fullName(user)
  if (member) {
    if (!member.activated || member.deleted_at) return 'account_inactive'
    const isHere = anywhere || member.is_owner || (await isAddressAllowed(context, member.id, secure_access))
    if (!isHere) return 'address_refused'
    const effective = withEffectiveRights({ ...member, permission_set })
    const keys = new Set(Object.values(effective.permissions).flat())
    context.member = { ...effective, name }
    context.can = (...wanted) => member.is_owner || wanted.some(key => keys.has(key))
  } else context.customer = await portal().customerOf(context, user.id)
  context.user = { ...user, name, password: null }
}

/** Makes a user the caller, with his own rights. If he may not log in, answers why. */
export const actAs = async (context: Context, user_id: number, options?: { anywhere?: boolean }) =>
  letIn(context, await findUser(context, sql`(select ${user_id}::int as user_id)`), options)

export const ownerUserId = async ({ db }: Context) =>
  (await db.select().from(members).where(eq(members.is_owner, true)).orderBy(members.id)).at(0)?.user_id

/** The caller's complete data, as the client keeps it. */
export const caller = async (context: Context) => {
  const { user, member, customer } = context
  const found = member && (await memberRecord.find(context, member.id))
  return {
    user: user && (await userRecord.find(context, user.id)),
    member: found
      ? {
          ...withEffectiveRights(found),
          hr_employee: await employeeOf()(context, found.id),
          has_target: await hasTarget()(context, found.id),
        }
      : null,
    customer: customer ? await portal().ownRecord(context, customer.id) : null,
  }
}

/** Finds the caller by the session token. Without a valid token, the request continues as a visitor's. */
export const identify = async (context: Context) => {
  const { token } = context
  if (!token) return
  if (token.startsWith('Basic ')) return identifyApiClient(context, token)
  const found = await findUser(context, sql`(select * from ${sessions} where token_hash = ${hashToken(token)})`)
  const session = found?.session && asRow(sessions, found.session)
  if (!session || session.expires_at.getTime() <= Date.now() || (await letIn(context, found))) return
  context.session = session
  rememberLanguage(context)
  await renewSession(context, session)
}

/** The token of a link can be used once: this browser gets a session of its own for it. */
export const acceptTransfer = async (context: Context) => {
  const code = context.token && (await takeCode(context, 'transfer', context.token))
  if (!code || !code.user_id || (await actAs(context, code.user_id))) return
  logLogin(context, context.user!.email, 'Logged in')
  return startSession(context, code.user_id)
}
