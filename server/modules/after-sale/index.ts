/*
 * Assembles the after-sale app from its endpoints, sample data and field names. The import of
 * `./parts-to-bill` takes no names, so it matters only for what it does on loading.
 */
import { defineApp } from '../../core/app-module'
import { placeOlderPeriods } from './older-periods'
import { contractResource } from './contracts'
import { importContracts } from './import'
import inquiries from './inquiries'
import './parts-to-bill'
import partsOrders from './parts-orders'
import repairs from './repairs'
import * as reports from './reports'
import requests from './requests'
import { sample } from './seed'
import setup from './setup'
import spareParts from './spare-parts'
import { fieldNames } from './texts'
import waiting from './waiting'

/**
 * `Object.values(reports)` makes an endpoint of each value that `./reports` exports, so helpers
 * cannot be exported there.
 */
export default defineApp({
  endpoints: [
    ...setup,
    ...contractResource,
    importContracts,
    ...requests,
    ...waiting,
    ...repairs,
    ...spareParts,
    ...partsOrders,
    ...inquiries,
    ...Object.values(reports),
  ],
  needs: { charged_periods: placeOlderPeriods },
  sample,
  fieldNames,
})
