/*
 * Assembles the accounting app from its endpoints, sample data and field names, and passes on the
 * report helpers that other apps build on.
 */
import { defineApp } from '../../core/app-module'
import accounts from './accounts'
import costCenters from './cost-centers'
import journals from './journals'
import { reports } from './reports'
import { sampleAccounting } from './seed'

// What other apps use.
export { statedSections } from './reports/statements'
export { taxSheet, type InvoiceTax } from './reports/tax-sheet'
export {
  defineSoldLines,
  defineTaxedLines,
  defineTradeFigures,
  roundedAsItRuns,
  soldLines,
  tradeFigures,
  type Sold,
  type Taxed,
} from './reports/trade'

/**
 * Each field name is a pair, English first and Arabic second.
 */
export default defineApp({
  endpoints: [...accounts, ...costCenters, ...journals, ...reports],
  sample: sampleAccounting,
  fieldNames: {
    journal_code: ['Journal Code', 'كود القيد'],
    account_id: ['Account', 'الحساب'],
    cost_centers: ['Cost Centers', 'مراكز التكلفة'],
  },
})
