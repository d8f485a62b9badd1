import { promiseTimeout } from '@vueuse/core'
import { defineStore } from 'pinia'
import { computed, customRef, ref } from 'vue'
import { settings } from '../build'
import type { AnyRecord } from '../crud'
import { centralApiClient, type Answer } from '../http'
import { ownStorage } from '../own-storage'
import { useNetworkStatus } from '../platform/network'
import { clearStores } from '../store'
import { useAuthStore, type Session } from './auth'
import { useSettingsStore, type SettingRow } from './settings'

export interface Tenant extends AnyRecord {
  public_key: string
  subdomain: string
  state: 'pending' | 'installing' | 'installed'
}

interface LookupAnswer extends Session {
  tenant: {
    tenant: Tenant
    owner?: AnyRecord | null
    maintenance?: number | string | null
    subscription?: { apps?: { key: string }[] } | null
  }
  settings?: SettingRow[]
  /** A normal login token, which replaces the short one of a link. */
  session_token?: string
}

/** Milliseconds until a server that has not answered is asked again. */
const patience = 5000

/** The server is busy or has lost its database. The phone's channel reports no status. */
const isSilence = (failure?: Partial<Answer>) =>
  useNetworkStatus().networkConnectionStatus.value?.connected !== false &&
  (failure?.status ? failure.status >= 500 || failure.status === 429 : !failure?.data?.message)

const storedSubdomain = () => ownStorage.getItem('qv_tenant_subdomain')

export const useTenantStore = defineStore('tenant', () => {
  const tenant = ref<Tenant>()
  const owner = ref<AnyRecord | null>()
  const subscription = ref<LookupAnswer['tenant']['subscription']>()
  const maintenance = ref<number | null>()
  const fetching = ref(true)
  const loading = ref(true)
  const mobileMode = ref(false)
  /** Whether the client cannot start yet, because the server does not answer. */
  const silent = ref(false)

  const activeApps = computed(() => subscription.value?.apps?.map(({ key }) => key) ?? [])
  // The browser's storage does not report changes made in this tab, so it is read at each use.
  const subdomain = customRef(() => ({
    get: () => storedSubdomain() || settings.defaultSubdomain || location.hostname.split('.')[0],
    set: () => {},
  }))
  const tenantUrl = computed(() => `https://${tenant.value?.subdomain}.${settings.domain}`)

  const $hasApps = (...keys: string[]) => keys.every(key => activeApps.value.includes(key))
  const $hasAnyApp = (...keys: string[]) => keys.some(key => activeApps.value.includes(key))

  /** Nothing of one tenant's records may be visible in another. */
  const leaveFormerTenant = (next: Tenant) => {
    const former = tenant.value?.public_key ?? ownStorage.getItem('qv_tenant_key')
    if (former && former !== next.public_key) clearStores()
  }

  /** While the client starts, a silent server is asked until it answers. The page that was asked for then opens. */
  const ask = async (name: string): Promise<Answer<LookupAnswer | undefined>> => {
    const waits = (failure?: Partial<Answer>) => loading.value && isSilence(failure)
    try {
      return await centralApiClient.get(`/tenants/${name}`, { silent: waits })
    } catch (failure) {
      silent.value = waits(failure as Answer | undefined)
      if (!silent.value) throw failure
    }
    await promiseTimeout(patience)
    return ask(name)
  }

  const lookUp = async (name: string): Promise<LookupAnswer | undefined> => {
    const { data } = await ask(name)
    silent.value = false
    const auth = useAuthStore()
    if (!data || data.user || !auth.session_token || !auth.getLocalToken()) return data
    // An old login must not prevent the link with the new one from working.
    auth.setLocalToken(undefined)
    return lookUp(name)
  }

  const restoreSession = ({ user, member, customer, session_token }: LookupAnswer, token?: string) => {
    const auth = useAuthStore()
    if (!user) return
    if (session_token) auth.session_token = session_token
    if (token) auth.setLocalToken(token)
    auth.setSession({ user, member, customer })
  }

  const setupTenantBySubdomain = async (name: string) => {
    try {
      const answer = await lookUp(name)
      if (!answer) return
      const found = answer.tenant
      const token = answer.session_token ?? useAuthStore().getLocalToken()
      leaveFormerTenant(found.tenant)

      tenant.value = found.tenant
      owner.value = found.owner
      maintenance.value = found.maintenance ? Number(found.maintenance) : (found.maintenance as null)
      subscription.value = found.subscription
      useSettingsStore().settings.data = answer.settings ?? []
      restoreSession(answer, token)
      return found.tenant
    } finally {
      // Must be last, because the route guard reads the stores as soon as this changes.
      fetching.value = false
    }
  }

  const fetchTenantData = async (_token?: string) => {
    fetching.value = true
    loading.value = true
    if (storedSubdomain()) {
      await setupTenantBySubdomain(subdomain.value)
    } else {
      mobileMode.value = true
      fetching.value = false
    }
  }

  const installTenant = async () => (await centralApiClient.get<string>(`/tenants/${subdomain.value}/install`)).data

  return {
    tenant,
    owner,
    subscription,
    maintenance,
    fetching,
    loading,
    mobileMode,
    silent,
    activeApps,
    subdomain,
    tenantUrl,
    $hasApps,
    $hasAnyApp,
    fetchTenantData,
    setupTenantBySubdomain,
    installTenant,
  }
})
