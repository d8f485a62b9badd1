import { useAuthStore } from '@/core/stores/auth'
import { settingOf } from '@/core/stores/settings'
import { useTenantStore } from '@/core/stores/tenant'

export const hasStages = () => Boolean(settingOf('shared.enable_quotation_staging'))

/** Calls, and the page with all projects, are only for members who work in the CRM. */
export const worksInCrm = () => useTenantStore().$hasApps('crm') && useAuthStore().$worksIn('crm')
