import { defineApp } from '../../core/app-module'
import accounts from './accounts'
import costCenters from './cost-centers'
import journals from './journals'
import { sampleAccounting } from './seed'

export default defineApp({
  endpoints: [...accounts, ...costCenters, ...journals],
  sample: sampleAccounting,
  fieldNames: { account_id: ['Account', 'الحساب'], cost_centers: ['Cost Centers', 'مراكز التكلفة'] },
})
