import { appRegistry } from '@contract/apps'
import dayjs from 'dayjs'
import type { App, ComponentPublicInstance } from 'vue'
import { build, theme } from './build'
import {
  currencyPrecision,
  formatDate,
  formatDateTime,
  formatMoney,
  formatNumber,
  formatTimeDuration,
  splitTime,
  stepPrecision,
} from './format'
import { copyToClipboard } from './helpers/clipboard'
import { absoluteUrl, isEvent } from './helpers/page'
import { t } from './i18n'
import { kitAccess } from './kit-access'
import { createModalStates } from './modal-states'
import { useAuthStore } from './stores/auth'
import { useSettingsStore } from './stores/settings'
import { useTenantStore } from './stores/tenant'

const config = { app: theme, apps: appRegistry }

/** Available in every template. The getters read the stores each time, so templates always show the present values. */
export const templateMembers = {
  t,
  $build: build,
  $config: config,

  get $authUser() {
    return useAuthStore().user
  },
  get $authMember() {
    return useAuthStore().member
  },
  get $authCustomer() {
    return useAuthStore().customer
  },
  get $isOwner() {
    return useAuthStore().isOwner
  },
  $can: (...keys: string[]): boolean => useAuthStore().$can(...keys),
  $worksIn: (...apps: string[]): boolean => useAuthStore().$worksIn(...apps),

  get $tenant() {
    return useTenantStore().tenant
  },
  $hasApps: (...apps: string[]): boolean => useTenantStore().$hasApps(...apps),
  $hasAnyApp: (...apps: string[]): boolean => useTenantStore().$hasAnyApp(...apps),

  $setting: (address: string) => useSettingsStore().find(address),
  get $currency(): string {
    return useSettingsStore().currency
  },
  get $stepPrecision() {
    return stepPrecision()
  },
  get $currencyPrecision() {
    return currencyPrecision()
  },
  stepPrecision,
  currencyPrecision,

  $printNum: formatNumber,
  $money: formatMoney,
  $date: formatDate,
  $datetime: formatDateTime,
  $dayjs: dayjs,
  $time: splitTime,
  $timeDuration: formatTimeDuration,

  $url: () => location.href,
  $baseUrl: (path = '') => absoluteUrl(path),
  $copyToClipboard: copyToClipboard,
  isEvent,

  /** The component's data as they were when it was created. */
  $dataOriginal(this: ComponentPublicInstance): Record<string, unknown> {
    const { data } = this.$.type as { data?: () => Record<string, unknown> }
    return structuredClone(data?.call(this) ?? {})
  },
}

export const globalMixin = {
  data: () => ({ md$: createModalStates(), temp$: {} as Record<string, any> }),
}

export const installMixin = (app: App) => {
  Object.defineProperties(app.config.globalProperties, Object.getOwnPropertyDescriptors(templateMembers))
  app.mixin(globalMixin)
  app.mixin(kitAccess)
}

type TemplateMembers = typeof templateMembers & ReturnType<typeof globalMixin.data>

declare module 'vue' {
  interface ComponentCustomProperties extends TemplateMembers {}
}
