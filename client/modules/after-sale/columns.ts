import { sharedColumn } from '@/components/list/columns'
import { formatDateTime } from '@/core/format'
import { t } from '@/core/i18n'

const numbered = ({ value }: { value: unknown }) => (value ? `#${value}` : t('shared.n_a'))
export const numberColumn = sharedColumn({ key: 'id', title: 'shared.id', text: numbered })

/** When the record was made, and below that when it was last changed. */
export const madeColumn = sharedColumn({
  key: 'created_at',
  title: 'shared.created_at',
  kind: 'datetime',
  note: ({ item }) => (item.updated_at === item.created_at ? '' : `↩ ${formatDateTime(item.updated_at)}`),
})
