/*
 * Registers the bulk move, the track resource and four reports as one app, with its sample data
 * and field names.
 */
import { defineApp } from '../../core/app-module'
import { confirmBulk } from './bulk'
import { byCity, byCourier, ofCanceled, overview } from './reports'
import { sample } from './seed'
import { fieldNames } from './texts'
import { trackResource } from './tracks'

export default defineApp({
  endpoints: [confirmBulk, ...trackResource, overview, byCity, byCourier, ofCanceled],
  sample,
  fieldNames,
})
