/*
 * Sets up one store for consumables, session plans and sessions under a common path. Plans and
 * sessions give a `path` of their own, while consumables leave it to `collection`.
 */
import type { CrmConsumable, CrmSession, CrmSessionPlan } from '@server/modules/sessions'
import { appStore, collection } from '@/core/store'

export type { CrmConsumable, CrmSession, CrmSessionPlan }

export const useCrmSessionsStore = appStore('crm-sessions', 'modules/crm/sessions', {
  consumables: collection<CrmConsumable>(),
  session_plans: collection<CrmSessionPlan>({ path: '/plans', alertMessage: 'crm.session_plan_delete_alert' }),
  sessions: collection<CrmSession>({ path: '' }),
})
