import { eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { asList, asObject } from '../../core/query'
import { Refusal } from '../../core/refusal'
import { permissionSets, type members } from './tables'
import { texts } from './texts'

export interface Rights {
  apps: string[]
  /** Rights by app. */
  permissions: Record<string, string[]>
}

const none: Rights = { apps: [], permissions: {} }

/** If a member has a permission set, its apps and rights replace his own. */
export const withEffectiveRights = <M extends Rights & { permission_set: Rights | null }>(member: M): M =>
  member.permission_set
    ? { ...member, apps: member.permission_set.apps, permissions: member.permission_set.permissions }
    : member

/** Converts rights from a request into the form in which they are stored. */
export const readRights = (values: Partial<Rights>) => {
  if (values.apps) values.apps = [...new Set(asList(values.apps).map(String))]
  if ('permissions' in values)
    values.permissions = Object.fromEntries(
      Object.entries(asObject(values.permissions)).map(([app, keys]) => [app, [...new Set(asList(keys).map(String))]]),
    )
}

const difference = (one: string[], other: string[]) => [
  ...one.filter(key => !other.includes(key)),
  ...other.filter(key => !one.includes(key)),
]

const keysOf = ({ permissions }: Rights) => Object.values(permissions).flat()

/** Nobody can give a right that he does not have, or remove one that he could not give back. */
export const mayChangeRights = ({ member, can }: Context, before: Rights = none, after: Rights = none) => {
  if (member?.is_owner) return true
  const apps = difference(before.apps, after.apps)
  const keys = difference(keysOf(before), keysOf(after))
  return apps.every(app => member?.apps.includes(app)) && keys.every(key => can(key))
}

export const checkRightsChange = (context: Context, before?: Rights, after?: Rights) => {
  if (!mayChangeRights(context, before, after)) throw new Refusal(403, 'rights_not_held')
}

/** The rights that apply to a member. */
export const rightsOf = async ({ db }: Context, member: Rights & { permission_set_id?: number | null }) => {
  const { permission_set_id: id } = member
  const [set] = id ? await db.select().from(permissionSets).where(eq(permissionSets.id, id)) : []
  return (set ?? member) as Rights
}

/**
 * Nobody is above those who are above him: blocking or deleting somebody, or changing his login or rights, takes all
 * rights that he has.
 */
export const isAbove = async (context: Context, member: typeof members.$inferSelect) =>
  !mayChangeRights(context, none, await rightsOf(context, member))

export const checkNotAbove = async (context: Context, member: typeof members.$inferSelect) => {
  if (await isAbove(context, member)) throw new Refusal(403, texts.is_above)
}

/**
 * Inviting somebody or changing his login has the same effect as giving all his rights. So the caller must have them
 * all.
 */
export const checkAllRightsHeld = async (context: Context, member: typeof members.$inferSelect) =>
  checkRightsChange(context, none, await rightsOf(context, member))
