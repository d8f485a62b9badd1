/*
 * Puts the app for calls together from its endpoints, sample data and field names, and exports
 * what other apps may use. The handover and notices modules are imported for their effect alone:
 * they register their handlers on loading, so these imports must stay although no name is used.
 */
import { defineApp } from '../../core/app-module'
import calls from './calls'
import followUps from './follow-ups'
import './handover'
import './notices'
import { planAgain } from './progress'
import rooms from './rooms'
import { sample } from './seed'
import { fieldNames } from './texts'

// What apps further up use of the calls.
export { visibleCalls } from './access'
export { callsPath } from './calls'
export { actionItems, actions, actionSaleItems, clients, followUps } from './facts'
export { byPlaceInOrder } from './filters'
export { followUpLists, slotLength, type CrmDatedAction } from './follow-ups'
export { renewCustomer } from './progress'
export { callRecord, type CrmCall, type CrmCallField, type CrmMeetingRoom } from './record'

export default defineApp({
  endpoints: [...calls, ...followUps, ...rooms],
  needs: { planned_follow_ups: planAgain },
  sample,
  fieldNames,
})
