/*
 * Builds the list filters for warehouses and types of notes; the warehouse choices come from the
 * store, the types from a fixed list.
 */
import { choiceFilter, recordFilter } from '@/components/filter/catalogue'
import { useWsmStore } from './store'
import { transactionTypeOptions } from './transaction-types'

/** Offers the warehouses of all branches. */
export const warehouseFilter = () =>
  recordFilter(
    'warehouse_id',
    'wsm.warehouse',
    (params, options) => useWsmStore().fetchWarehouses({ ...params, branch_id: 'all' }, options),
    { cacheKey: 'selectable.warehouses-filter' },
  )

/**
 * Pass another name where the query parameter is not transaction_type.
 */
export const transactionTypeFilter = (name = 'transaction_type') =>
  choiceFilter(name, 'wsm.transaction_type', transactionTypeOptions())
