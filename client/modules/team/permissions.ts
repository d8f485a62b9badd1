import { offeredApps } from '@/components/permissions/apps'

export type Permissions = Record<string, string[]>

/** What a form starts from: an empty list for every offered app, over which the stored rights lie. */
export const startingPermissions = (stored?: Permissions | null, apps: string[] = []): Permissions => ({
  ...Object.fromEntries(offeredApps().map(({ key }) => [key, []])),
  ...(stored ?? Object.fromEntries(apps.map(key => [key, []]))),
})

/** Just the apps that are switched on, each with its keys. */
export const permissionsOf = (apps: string[], permissions: Permissions): Permissions =>
  Object.fromEntries(apps.map(app => [app, [...(permissions[app] ?? [])]]))

const switched = (list: readonly string[], entry: string, on: boolean) => [
  ...list.filter(other => other !== entry),
  ...(on ? [entry] : []),
]

export const withApp = (apps: string[], app: string, on: boolean) => switched(apps, app, on)

/** What needs a key begins anew whenever that is switched. */
export const withKey = (granted: string[], key: string, on: boolean, needing: readonly string[] = []) =>
  switched(
    granted.filter(other => !needing.includes(other)),
    key,
    on,
  )
