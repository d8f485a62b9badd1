import { defineApp } from '../../core/app-module'
import accounts from './accounts'
import costCenters from './cost-centers'
import journals from './journals'
import { reports } from './reports'
import { sampleAccounting } from './seed'

export default defineApp({
  endpoints: [...accounts, ...costCenters, ...journals, ...reports],
  sample: sampleAccounting,
  fieldNames: {
    journal_code: ['Journal Code', 'كود القيد'],
    account_id: ['Account', 'الحساب'],
    cost_centers: ['Cost Centers', 'مراكز التكلفة'],
  },
})
