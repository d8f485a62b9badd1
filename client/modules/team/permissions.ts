import { appRegistry, type AppEntry, type AppPermissionGroup, type PermissionItem } from '@contract/apps'
import { ref } from 'vue'
import { useTenantStore } from '@/core/stores/tenant'

export type Permissions = Record<string, string[]>

/** The app whose section is open, in whichever editor; it stays so when an editor is shown again. */
export const openApp = ref<string>()

/** The apps that the tenant has enabled, in the order of the registry. */
export const offeredApps = (): AppEntry[] =>
  Object.values<AppEntry>(appRegistry).filter(({ key }) => useTenantStore().activeApps.includes(key))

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

/** The later keys of a chain need its first, so they go whenever that is switched. */
export const withKey = (granted: string[], key: string, on: boolean, [first, ...later]: readonly string[] = []) =>
  switched(key === first ? granted.filter(other => !later.includes(other)) : granted, key, on)

export interface Section {
  name?: string
  /** A key of its own is a chain of one. */
  chains: (readonly string[])[]
}

const isOffered = ({ display_apps: apps }: AppPermissionGroup) => !apps || useTenantStore().$hasAnyApp(...apps)

export const sectionsOf = ({ permissions }: AppEntry): Section[] =>
  permissions.flatMap((item: PermissionItem): Section[] => {
    if (typeof item === 'string') return [{ chains: [[item]] }]
    const chains = item.keys.map(entry => (typeof entry === 'string' ? [entry] : entry))
    return isOffered(item) ? [{ name: item.name, chains }] : []
  })
