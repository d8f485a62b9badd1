import { appRegistry, type AppEntry, type AppPermissionGroup, type PermissionItem } from '@contract/apps'
import { ref } from 'vue'
import { useTenantStore } from '@/core/stores/tenant'

/** The app whose section is open, in whichever editor; it stays so when an editor is shown again. */
export const openApp = ref<string>()

/** The apps that the tenant has enabled, in the order of the registry. */
export const offeredApps = (): AppEntry[] =>
  Object.values<AppEntry>(appRegistry).filter(({ key }) => useTenantStore().activeApps.includes(key))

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
