import { defineApp } from '../../core/app-module'
import { contractResource } from './contracts'
import { importContracts } from './import'
import inquiries from './inquiries'
import repairs from './repairs'
import * as reports from './reports'
import requests from './requests'
import { sample } from './seed'
import setup from './setup'
import { fieldNames } from './texts'

export default defineApp({
  endpoints: [
    ...setup,
    ...contractResource,
    importContracts,
    ...requests,
    ...repairs,
    ...inquiries,
    ...Object.values(reports),
  ],
  sample,
  fieldNames,
})
