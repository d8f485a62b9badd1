/*
 * Joins the endpoints of consumables, plans and sessions into one app with its sample data and
 * field names, and passes on their record types.
 */
import { defineApp } from '../../core/app-module'
import { consumableResource } from './consumables'
import { planResource } from './plans'
import { sample } from './seed'
import { sessionResource } from './sessions'
import { fieldNames } from './texts'

export type { CrmConsumable } from './consumables'
export type { CrmSessionPlan } from './plans'
export type { CrmSession } from './sessions'

export default defineApp({
  endpoints: [...consumableResource, ...planResource, ...sessionResource],
  sample,
  fieldNames,
})
