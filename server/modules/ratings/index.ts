/*
 * Joins the endpoint lists of its sibling modules with the sample data and field names into one
 * app, and passes on two helpers that other apps use.
 */
import { defineApp } from '../../core/app-module'
import { changingTables } from '../../core/events'
import assignments from './assignments'
import orders from './orders'
import ratingEndpoints from './ratings'
import resources from './resources'
import { sample } from './seed'
import { ratings } from './tables'
import { fieldNames } from './texts'

// What other apps use.
export { faultsOfLength, skillRecord } from './resources'

changingTables.add(ratings)

export default defineApp({
  endpoints: [...resources, ...assignments, ...orders, ...ratingEndpoints],
  sample,
  fieldNames,
})
