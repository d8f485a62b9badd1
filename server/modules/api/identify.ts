import { accessKey } from '@contract/apps'
import { and, eq, isNull } from 'drizzle-orm'
import { timingSafeEqual } from 'node:crypto'
import type { Context } from '../../core/context'
import { readCredentials } from '../../core/credentials'
import { unseal } from '../../core/sealed'
import { isAddressAllowed } from '../settings/secure-access'
import { settingValue } from '../settings/values'
import { members } from '../team/tables'
import { apiClients } from './tables'

const isSame = (one: string, other: string) => {
  const [left, right] = [one, other].map(text => Buffer.from(text))
  return left.length === right.length && timingSafeEqual(left, right)
}

/** Lets an outside program in. It has only the rights that were given to it. */
export const identifyApiClient = async (context: Context, header: string) => {
  const given = readCredentials(header)
  if (!given) return
  const { db, tenant } = context
  const [client] = await db.select().from(apiClients).where(eq(apiClients.id, given.id))
  const key = client && unseal(client.private_key)
  if (typeof key !== 'string' || !isSame(key, given.key)) return
  const [owner] = await db
    .select()
    .from(members)
    .where(and(eq(members.is_owner, true), isNull(members.deleted_at)))
  const secure_access = await settingValue(context, 'security', 'secure_access')
  if (!owner || !(await isAddressAllowed(context, owner.id, secure_access))) return

  context.api_client = { id: client.id }
  context.can = (...keys) => keys.some(wanted => client.permissions.includes(wanted))
  // Records that a program creates belong to the owner. But it cannot act as his user or change his account.
  context.member = {
    ...owner,
    name: '',
    user_id: 0,
    is_owner: false,
    permission_set_id: null,
    apps: tenant.apps.filter(app => client.permissions.includes(accessKey(app))),
    permissions: { all: client.permissions },
  }
}
