import type { AnyRecord, FieldOf } from '@/core/crud'
import { formatDate, formatDateTime, formatMoney } from '@/core/format'
import { valueAt } from '@/core/helpers/copy'
import { localName, t } from '@/core/i18n'

export interface Cell<Row = AnyRecord> {
  item: Row
  value: any
  index: number
}

const texts = {
  text: (value: any) => String(value ?? ''),
  date: (value: any) => formatDate(value),
  datetime: (value: any) => formatDateTime(value),
  money: (value: any) => formatMoney(value),
  number: (value: any) => (value === null || value === undefined ? '' : Number(value).toLocaleString()),
  flag: (value: any) => t(value ? 'shared.yes' : 'shared.no'),
  /** A record's name, in the current language where it has several. */
  name: (value: any) => {
    const name = value && typeof value === 'object' && 'name' in value ? value.name : value
    return name && typeof name === 'object' ? localName(name) : String(name ?? '')
  },
}

export type ColumnKind = keyof typeof texts

/** A text or message key, and the colour that stands for it. */
export type Badge = [
  text: string,
  tone?: 'primary' | 'success' | 'warning' | 'danger' | 'info' | 'secondary' | 'light' | 'dark',
]

export interface Column<Row = AnyRecord> {
  /** The field shown; a dotted path reaches into relations, as `customer.company_name`. */
  key: FieldOf<Row>
  /** Message key. */
  title: string
  kind?: ColumnKind
  text?: (cell: Cell<Row>) => string
  /** In place of a text, as for states. */
  badges?: (cell: Cell<Row>) => Badge[]
  /** The figure of the list's `extra` that stands under this column. */
  total?: string
  /** Other money than the tenant's: the field that holds its code. */
  currency?: string
}

export type Columns<Row = AnyRecord> = Column<Row>[]

export const isAmount = ({ kind }: Column<any>) => kind === 'money' || kind === 'number'

export const cellOf = (column: Column<any>, item: AnyRecord, index: number): Cell<any> => ({
  item,
  index,
  value: valueAt(item, column.key),
})

export const cellText = (column: Column<any>, cell: Cell<any>) => {
  if (column.text) return column.text(cell)
  if (column.kind === 'money' && column.currency) return formatMoney(cell.value, valueAt(cell.item, column.currency))
  return texts[column.kind ?? 'text'](cell.value)
}

export const totalText = (column: Column<any>, extra: unknown) =>
  column.total ? texts[column.kind ?? 'number'](valueAt(extra, column.total)) : ''
