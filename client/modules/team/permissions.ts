import { offeredApps } from '@/components/permissions/apps'

export type Permissions = Record<string, string[]>

/** The first value of a form: an empty list for each available app, then the stored rights. */
export const startingPermissions = (stored?: Permissions | null, apps: string[] = []): Permissions => ({
  ...Object.fromEntries(offeredApps().map(({ key }) => [key, []])),
  ...(stored ?? Object.fromEntries(apps.map(key => [key, []]))),
})

/** The rights of the apps that are switched on. */
export const permissionsOf = (apps: string[], permissions: Permissions): Permissions =>
  Object.fromEntries(apps.map(app => [app, [...(permissions[app] ?? [])]]))

const switched = (list: readonly string[], entry: string, on: boolean) => [
  ...list.filter(other => other !== entry),
  ...(on ? [entry] : []),
]

export const withApp = (apps: string[], app: string, on: boolean) => switched(apps, app, on)

/** Switches one right. The rights that need it are switched off in both cases. */
export const withKey = (granted: string[], key: string, on: boolean, needing: readonly string[] = []) =>
  switched(
    granted.filter(other => !needing.includes(other)),
    key,
    on,
  )
