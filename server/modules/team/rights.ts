import { eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { asList, asObject } from '../../core/query'
import { forbidden, Refusal } from '../../core/refusal'
import { members, permissionSets } from './tables'

export interface Rights {
  apps: string[]
  /** Permission keys by app. */
  permissions: Record<string, string[]>
}

const none: Rights = { apps: [], permissions: {} }

/** A permission set stands in place of the member's own apps and rights. */
export const withEffectiveRights = <M extends Rights & { permission_set: Rights | null }>(member: M): M =>
  member.permission_set
    ? { ...member, apps: member.permission_set.apps, permissions: member.permission_set.permissions }
    : member

/** Brings what was sent into the form in which rights are kept. */
export const readRights = (values: Record<string, any>) => {
  if (values.apps) values.apps = [...new Set(asList(values.apps).map(String))]
  if (values.permissions)
    values.permissions = Object.fromEntries(
      Object.entries(asObject(values.permissions)).map(([app, keys]) => [app, [...new Set(asList(keys).map(String))]]),
    )
}

const difference = (one: string[], other: string[]) => [
  ...one.filter(key => !other.includes(key)),
  ...other.filter(key => !one.includes(key)),
]

const keysOf = ({ permissions }: Rights) => Object.values(permissions).flat()

/** Nobody gives a right that he lacks, nor takes one away that he could not give back. */
export const checkRightsChange = ({ member, can }: Context, before: Rights = none, after: Rights = none) => {
  if (member?.is_owner) return
  const apps = difference(before.apps, after.apps)
  const keys = difference(keysOf(before), keysOf(after))
  if (!apps.every(app => member?.apps.includes(app)) || !keys.every(key => can(key)))
    throw new Refusal(403, 'rights_not_held')
}

/**
 * Who may change the account of a member: the owner's only the owner; and what a person logs in with only somebody who
 * has all his rights, because he could act as that person afterwards.
 */
export const checkAccountChange = async (context: Context, user_id: number, changesLogin: boolean) => {
  const { db, member } = context
  if (member?.is_owner || member?.user_id === user_id) return
  const [found] = await db
    .select({ member: members, permission_set: permissionSets })
    .from(members)
    .leftJoin(permissionSets, eq(permissionSets.id, members.permission_set_id))
    .where(eq(members.user_id, user_id))
  if (found?.member.is_owner) throw forbidden()
  if (found && changesLogin)
    checkRightsChange(context, withEffectiveRights({ ...found.member, permission_set: found.permission_set }))
}
