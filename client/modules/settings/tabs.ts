/*
 * Puts together the tabs of the settings page from those of this module and those that other apps
 * contribute through appSettingsTabs. Sorting and lazy wrapping happen once at load, while apps
 * and permissions are checked on each call of settingsTabs.
 */
import { lazyComponent } from '@/core/helpers/lazy'
import { appSettingsTabs, type SettingsTab } from '@/core/router/app-module'
import { useAuthStore } from '@/core/stores/auth'
import { useTenantStore } from '@/core/stores/tenant'
import GeneralSettingsTab from './tabs/GeneralSettingsTab.vue'

const lazyTabs: SettingsTab[] = [
  { name: 'shared', label: 'shared.shared_settings', page: () => import('./tabs/SharedSettingsTab.vue') },
  ...appSettingsTabs,
  { name: 'printing', label: 'settings.printing', page: () => import('./tabs/PrintingSettingsTab.vue') },
  {
    name: 'third-party',
    label: 'shared.third_party_n_integrations',
    page: () => import('./tabs/ThirdPartySettingsTab.vue'),
    // A function, so the store is read when the tabs are listed and not when this module loads.
    shown: () => useAuthStore().isOwner,
  },
  {
    name: 'security',
    label: 'shared.security',
    page: () => import('./tabs/SecuritySettingsTab.vue'),
    shown: () => useAuthStore().$can('common_access_security_settings'),
  },
]

/** The order of the tabs, whichever app they come from. */
const order = 'shared crm invoices pos printing hr wsm ecom prod pms third-party security'.split(' ')
/**
 * A name that is missing from the order gives -1 and lands before shared, which has 0.
 */
const placeOf = ({ name }: SettingsTab) => order.indexOf(name)

/**
 * Stays outside the sorting and the filter, so it comes first for everyone.
 */
const general = { name: 'general', label: 'shared.general', page: GeneralSettingsTab }
const others = lazyTabs
  .toSorted((one, other) => placeOf(one) - placeOf(other))
  .map(tab => ({ ...tab, page: lazyComponent(tab.page) }))

/** The tabs that the logged-in member may open, in their order. */
export const settingsTabs = () => [
  general,
  ...others.filter(
    ({ display_apps, shown }) => (!display_apps || useTenantStore().$hasAnyApp(...display_apps)) && (shown?.() ?? true),
  ),
]
