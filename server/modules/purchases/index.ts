/*
 * Puts together the endpoints, sample data and field names of purchasing and hands them to the
 * core as one app.
 */
import { defineApp } from '../../core/app-module'
import invoices from './invoices'
import orders from './orders'
import reports from './reports'
import requests from './requests'
import returns from './returns'
import { sample } from './seed'
import { fieldNames } from './texts'

export default defineApp({
  endpoints: [...requests, ...orders, ...invoices, ...returns, ...reports],
  sample,
  fieldNames,
})
