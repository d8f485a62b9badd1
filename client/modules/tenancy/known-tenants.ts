import { ref } from 'vue'
import { useRouter } from 'vue-router'
import { ownStorage } from '@/core/own-storage'
import { useSettingsStore } from '@/core/stores/settings'
import { useTenantStore } from '@/core/stores/tenant'
import { safeJsonParse } from '@contract/values'

export interface StoredTenant {
  public_key: string
  subdomain: string
  title: string
}

const listKey = 'qv_tenants_list'

/** The tenants that were opened on this device, the latest first. */
export const storedTenants = (): StoredTenant[] => {
  const list = safeJsonParse(localStorage.getItem(listKey), false)
  return Array.isArray(list) ? list : []
}

const remember = (tenant: StoredTenant) => {
  const others = storedTenants().filter(({ public_key }) => public_key !== tenant.public_key)
  localStorage.setItem(listKey, JSON.stringify([tenant, ...others]))
}

/** The name that the tenant has chosen. The name of the suite would be the same for all tenants. */
const chosenTitle = () => {
  const rows = useSettingsStore().settings.data
  return rows.find(({ group, key }) => group === 'general' && key === 'app_name')?.value || 'Unnamed Tenant'
}

/**
 * Chooses a tenant for this device. Resolves with the tenant, or with undefined if there is none with this subdomain.
 */
export const openTenant = async (subdomain: string) => {
  const tenant = await useTenantStore().setupTenantBySubdomain(subdomain)
  if (!tenant) return
  remember({ public_key: tenant.public_key, subdomain: tenant.subdomain, title: chosenTitle() })
  ownStorage.setItem('qv_tenant_key', tenant.public_key)
  ownStorage.setItem('qv_tenant_subdomain', tenant.subdomain)
  return tenant
}

/** Opens one tenant at a time. `opening` is the subdomain of the tenant that is being opened. */
export const useTenantOpening = () => {
  const router = useRouter()
  const opening = ref<string>()

  const open = async (subdomain: string) => {
    if (opening.value !== undefined) return
    opening.value = subdomain
    try {
      if (await openTenant(subdomain)) await router.push({ name: 'auth-login' })
    } catch {
      // An alert has already told the user about the error. He can try again.
    } finally {
      opening.value = undefined
    }
  }

  return { opening, open }
}
