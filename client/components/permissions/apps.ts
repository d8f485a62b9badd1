import { appRegistry, ownerOfRight, type AppEntry, type AppPermissionGroup, type PermissionItem } from '@contract/apps'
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

/** A right counts wherever it was given, so it is offered in one place; what is granted in another shows until it is taken away. */
export const sectionsOf = ({ key: app, permissions }: AppEntry, granted: readonly string[]): Section[] => {
  const isShown = (right: string) => {
    const owner = ownerOfRight(right) ?? app
    return owner === app || granted.includes(right) || !useTenantStore().$hasAnyApp(owner)
  }
  return permissions.flatMap((item: PermissionItem): Section[] => {
    const { name, keys } = typeof item === 'string' ? { keys: [item] } : item
    if (typeof item !== 'string' && !isOffered(item)) return []
    const chains = keys.map(entry => [entry].flat().filter(isShown)).filter(chain => chain.length)
    return chains.length ? [{ name, chains }] : []
  })
}
