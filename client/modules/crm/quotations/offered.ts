import { useAuthStore } from '@/core/stores/auth'
import { useSettingsStore } from '@/core/stores/settings'

export const hasStages = () => Boolean(useSettingsStore().find('shared.enable_quotation_staging')?.value)

/** Projects and calls are open only to those who work in the CRM itself. */
export const worksInCrm = () => useAuthStore().$worksIn('crm')
