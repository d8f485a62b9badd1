/*
 * Joins the endpoints of assets, entries and the report into one app, with its sample data. Field
 * names are pairs of English and Arabic, and those written here win over the report's.
 */
import { defineApp } from '../../core/app-module'
import { assetResource } from './assets'
import entries from './entries'
import { assetsReport, reportFieldNames } from './report'
import { sampleAssets } from './seed'

export default defineApp({
  endpoints: [...assetResource, ...entries, assetsReport],
  sample: sampleAssets,
  fieldNames: {
    ...reportFieldNames,
    main_account_id: ['Main Account', 'الحساب الرئيسي'],
    cash_account_id: ['Cash Account', 'حساب النقدية'],
    account_code: ['Account', 'الحساب'],
    salvage_amount: ['Salvage Value', 'قيمة الخردة'],
    depreciation_value: ['Depreciation Value', 'قيمة الإهلاك'],
    depreciated_at: ['Date', 'التاريخ'],
  },
})
