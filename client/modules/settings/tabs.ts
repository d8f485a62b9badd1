import type { AppKey } from '@contract/apps'
import type { AsyncComponentLoader, Component } from 'vue'
import { lazyComponent } from '@/core/helpers/lazy'
import { useAuthStore } from '@/core/stores/auth'
import { useTenantStore } from '@/core/stores/tenant'
import GeneralSettingsTab from './tabs/GeneralSettingsTab.vue'

export interface SettingsTabEntry {
  /** Stands in the address. */
  name: string
  /** Message key. */
  label: string
  page: Component
  shown?: () => boolean
}

const tab = (name: string, label: string, load: AsyncComponentLoader, shown?: () => boolean): SettingsTabEntry => ({
  name,
  label,
  page: lazyComponent(load),
  shown,
})

/** For the tabs of apps: whether the company has the app. */
export const withApp = (app: AppKey) => () => useTenantStore().$hasApps(app)

const isOwner = () => useAuthStore().isOwner
const mayGuard = () => useAuthStore().$can('common_access_security_settings')

/** Every tab of the settings page, in its order; an app adds its line here. */
export const settingsTabs: SettingsTabEntry[] = [
  { name: 'general', label: 'shared.general', page: GeneralSettingsTab },
  tab('shared', 'shared.shared_settings', () => import('./tabs/SharedSettingsTab.vue')),
  tab('printing', 'settings.printing', () => import('./tabs/PrintingSettingsTab.vue')),
  tab('third-party', 'shared.third_party_n_integrations', () => import('./tabs/ThirdPartySettingsTab.vue'), isOwner),
  tab('security', 'shared.security', () => import('./tabs/SecuritySettingsTab.vue'), mayGuard),
]
