import {
  appRegistry,
  ownerOfRight,
  type AppEntry,
  type AppPermissionGroup,
  type PermissionItem,
  type PermissionKey,
} from '@contract/apps'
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

type Chain = readonly string[]

/** Who has these finds their page only with another right. Programs need no page. */
const openedBy: Partial<Record<PermissionKey, PermissionKey>> = {
  team_view_teams: 'team_update_other_members',
  team_update_permission_sets: 'team_update_other_members',
  team_delete_permission_sets: 'team_update_other_members',
  common_expenses_create: 'admin',
  common_create_filters: 'admin',
  pos_view_orders: 'pos_access_operator',
}

/** Puts chains below the right that opens their page. */
const belowOpeners = (chains: Chain[]) => {
  const found: string[][] = []
  for (const chain of chains) {
    const opener = openedBy[chain[0] as PermissionKey]
    if (opener && found.at(-1)?.[0] === opener) found.at(-1)!.push(...chain)
    else found.push(opener ? [opener, ...chain] : [...chain])
  }
  return found
}

const chainsOf = (item: PermissionItem): Chain[] =>
  (typeof item === 'string' ? [item] : item.keys).map(entry => [entry].flat())

/** The rights that a member has no use for without this one. */
export const rightsNeeding = ({ permissions }: Pick<AppEntry, 'permissions'>, right: string): string[] =>
  permissions
    .flatMap(item => belowOpeners(chainsOf(item)))
    .flatMap(([first, ...later]) => (first === right ? later : []))
    .flatMap(key => [key, ...rightsNeeding({ permissions }, key)])

const isOffered = ({ display_apps: apps }: AppPermissionGroup) => !apps || useTenantStore().$hasAnyApp(...apps)

/**
 * A right counts wherever it was given, so it is offered in one place: with its own app, or where that is switched off, with
 * each whose pages ask for it. What is granted in another shows until it is taken away.
 */
export const sectionsOf = (
  { key: app, permissions }: AppEntry,
  granted: readonly string[],
  { isOn, withPages }: { isOn(app: string): boolean; withPages?: boolean },
): Section[] => {
  const isShown = (right: string) => {
    const owner = ownerOfRight(right) ?? app
    return owner === app || granted.includes(right) || !useTenantStore().$hasAnyApp(owner) || !isOn(owner)
  }
  return permissions.flatMap((item: PermissionItem): Section[] => {
    if (typeof item !== 'string' && !isOffered(item)) return []
    const chains = chainsOf(item)
      .map(chain => chain.filter(isShown))
      .filter(chain => chain.length)
    const name = typeof item === 'string' ? undefined : item.name
    return chains.length ? [{ name, chains: withPages ? belowOpeners(chains) : chains }] : []
  })
}
