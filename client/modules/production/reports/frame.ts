import type { Column } from '@/components/list/columns'
import { formatCount, formatMoney } from '@/core/format'

export const can = 'prod_view_reports'

/** An amount or quantity without currency. Infinity is shown as its sign. */
export const plain = (value: number) => (Number.isFinite(value) ? formatMoney(value, '') : formatCount(value))
export const percent = (value: number) => `${plain(value)}% `

/** A column with a figure that the page computes from the answer. */
export const figure = <Row>(title: string, value: (row: Row) => number, text: (value: number) => string = plain) =>
  ({ key: `_${title}`, title, kind: 'number', text: ({ item }) => text(value(item)) }) as Column<Row>

export const itemColumns = <Row>() =>
  [
    { key: 'code', title: 'shared.item_code' },
    { key: 'name', title: 'shared.item_name' },
  ] as Column<Row>[]
