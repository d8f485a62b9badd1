/*
 * Holds the right and the filters that after-sale reports share; standardFilters builds a new list
 * at each call.
 */
import { dateRangeFilter, numberFilter, textFilter } from '@/components/filter/catalogue'
import { itemFilter } from '@/modules/items/filters'

export const can = 'afs_view_reports'

/** The filters of most reports. */
export const standardFilters = () => [
  dateRangeFilter(),
  textFilter('customer_name', 'shared.customer'),
  numberFilter('contract_id', 'afs.contract_id'),
  itemFilter(),
]
