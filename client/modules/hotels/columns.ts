import { sharedColumn } from '@/components/list/columns'
import { formatDate, rangeText } from '@/core/format'

/** The first and last day of a stay or rate. */
export const periodColumn = sharedColumn({
  key: 'starts_at',
  title: 'shared.period',
  kind: 'date',
  text: ({ item }) => rangeText(formatDate(item.starts_at), formatDate(item.ends_at)),
})
