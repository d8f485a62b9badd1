/*
 * Gathers the purchase reports in one list; importing it also runs the define calls in ./invoices.
 */
import { dueDays, itemsAmounts, itemsQty, itemTaxDetails, overview } from './invoices'
import { supplierBalance, supplierItemStats, supplierStats, supplierTransactions } from './suppliers'

export default [
  overview,
  itemTaxDetails,
  dueDays,
  itemsAmounts,
  itemsQty,
  supplierBalance,
  supplierItemStats,
  supplierStats,
  supplierTransactions,
]
