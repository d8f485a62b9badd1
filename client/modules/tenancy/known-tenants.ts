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

/** The tenants opened on this device, the latest first. */
export const storedTenants = (): StoredTenant[] => {
  const list = safeJsonParse(localStorage.getItem(listKey), false)
  return Array.isArray(list) ? list : []
}

const remember = (tenant: StoredTenant) => {
  const others = storedTenants().filter(({ public_key }) => public_key !== tenant.public_key)
  localStorage.setItem(listKey, JSON.stringify([tenant, ...others]))
}

/** The name that the tenant has chosen itself; the suite's own would make all others look the same. */
const chosenTitle = () => {
  const rows = useSettingsStore().settings.data
  return rows.find(({ group, key }) => group === 'general' && key === 'app_name')?.value || 'Unnamed Tenant'
}

/** Makes a tenant the one of this device; resolves it, or nothing when the lookup names none. */
export const openTenant = async (subdomain: string) => {
  const tenant = await useTenantStore().setupTenantBySubdomain(subdomain)
  if (!tenant) return
  remember({ public_key: tenant.public_key, subdomain: tenant.subdomain, title: chosenTitle() })
  ownStorage.setItem('qv_tenant_key', tenant.public_key)
  ownStorage.setItem('qv_tenant_subdomain', tenant.subdomain)
  return tenant
}

/** Opens one tenant at a time; `opening` is the subdomain of the one on its way. */
export const useTenantOpening = () => {
  const router = useRouter()
  const opening = ref<string>()

  const open = async (subdomain: string) => {
    if (opening.value !== undefined) return
    opening.value = subdomain
    try {
      if (await openTenant(subdomain)) await router.push({ name: 'auth-login' })
    } catch {
      // The alert of the failed request has told the user; the chooser is ready for another try.
    } finally {
      opening.value = undefined
    }
  }

  return { opening, open }
}
