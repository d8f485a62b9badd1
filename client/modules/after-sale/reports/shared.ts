import { dateRangeFilter, numberFilter, textFilter } from '@/components/filter/catalogue'
import { sharedColumn } from '@/components/list/columns'
import { formatDateTime } from '@/core/format'
import { t } from '@/core/i18n'
import { itemFilter } from '@/modules/items/filters'

export const can = 'afs_view_reports'

/** Those that most reports have. */
export const standardFilters = () => [
  dateRangeFilter(),
  textFilter('customer_name', 'shared.customer'),
  numberFilter('contract_id', 'afs.contract_id'),
  itemFilter(),
]

const numbered = ({ value }: { value: unknown }) => (value ? `#${value}` : t('shared.n_a'))
export const numberColumn = sharedColumn({ key: 'id', title: 'shared.id', text: numbered })

/** Below it, when the record was changed last. */
export const madeColumn = sharedColumn({
  key: 'created_at',
  title: 'shared.created_at',
  kind: 'datetime',
  note: ({ item }) => (item.updated_at === item.created_at ? '' : `↩ ${formatDateTime(item.updated_at)}`),
})
