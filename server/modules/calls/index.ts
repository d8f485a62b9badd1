import { defineApp } from '../../core/app-module'
import calls from './calls'
import followUps from './follow-ups'
import './notices'
import { planAgain } from './progress'
import rooms from './rooms'
import { sample } from './seed'
import { fieldNames } from './texts'

// What apps further up use of the calls.
export { followUpMember, visibleCalls } from './access'
export { callChanges, callList, callsPath } from './calls'
export * from './facts'
export { callFilters } from './filters'
export { followUpLists, type CrmDatedAction } from './follow-ups'
export { renewCustomer } from './progress'
export * from './record'

export default defineApp({
  endpoints: [...calls, ...followUps, ...rooms],
  needs: { planned_follow_ups: planAgain },
  sample,
  fieldNames,
})
