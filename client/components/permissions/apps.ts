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

/** The app whose section is open. It is the same in every editor, and stays open when an editor is shown again. */
export const openApp = ref<string>()

/** The apps that the tenant has, in the order of the registry. */
export const offeredApps = (): AppEntry[] =>
  Object.values<AppEntry>(appRegistry).filter(({ key }) => useTenantStore().activeApps.includes(key))

export interface Section {
  name?: string
  /** A single right counts as a chain with one right. */
  chains: (readonly string[])[]
}

type Chain = readonly string[]

/** Without the second right, a member with the first one cannot find its page. Programs need no page. */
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

/** The rights that are useless for a member without this one. */
export const rightsNeeding = ({ permissions }: Pick<AppEntry, 'permissions'>, right: string): string[] =>
  permissions
    .flatMap(item => belowOpeners(chainsOf(item)))
    .flatMap(([first, ...later]) => (first === right ? later : []))
    .flatMap(key => [key, ...rightsNeeding({ permissions }, key)])

const isOffered = ({ display_apps: apps }: AppPermissionGroup) => !apps || useTenantStore().$hasAnyApp(...apps)

/**
 * A right works wherever it was given. So it is offered only once: in the section of its own app. If that app is
 * switched off, it is offered in every app whose pages need it. A right that was given in another section is shown
 * there until it is removed.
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
