/*
 * Puts the production endpoints together with the sample data, the field names and a routine that
 * looks at waiting orders every five minutes.
 */
import { defineApp } from '../../core/app-module'
import orders, { renewWaiting } from './orders'
import receipts from './receipts'
import * as reports from './reports'
import requests from './requests'
import resources from './resources'
import { sample } from './seed'
import { fieldNames } from './texts'

/**
 * Every export of `reports` is taken as an endpoint, so that module can export nothing else.
 */
export default defineApp({
  endpoints: [...resources, ...orders, ...receipts, ...requests, ...Object.values(reports)],
  routines: { renew_waiting_production_orders: { everyMinutes: 5, run: renewWaiting } },
  sample,
  fieldNames,
})
