import { useAuthStore } from '@/core/stores/auth'
import { settingOf } from '@/core/stores/settings'

export const hasStages = () => Boolean(settingOf('shared.enable_quotation_staging'))

/** Projects and calls are available only to members who work in the CRM. */
export const worksInCrm = () => useAuthStore().$worksIn('crm')
