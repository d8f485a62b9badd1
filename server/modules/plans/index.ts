/*
 * Assembles the app from the endpoints of plans, slots and classes. The handover is imported for
 * its effect alone: loading it registers how plans change hands.
 */
import { defineApp } from '../../core/app-module'
import classes from './classes'
import './handover'
import plans from './plans'
import { sample } from './seed'
import slots from './slots'
import { fieldNames } from './texts'

export type { CrmCustomerClass } from './classes'
export { plannedVisits } from './facts'
export type { PlannedVisit } from './plans'
export type { ActionPlanCustomer, CrmActionPlan, CrmActionPlanSlot } from './record'

export default defineApp({ endpoints: [...plans, ...slots, ...classes], sample, fieldNames })
