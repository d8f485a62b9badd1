import { exactSum, numberOrZero, valueCasts } from '@contract/values'
import type { RouteLocationRaw } from 'vue-router'
import type { AnyRecord, FieldOf } from '@/core/crud'
import { formatCount, formatDate, formatDateTime, formatMoney } from '@/core/format'
import { valueAt } from '@/core/helpers/copy'
import { localName, t } from '@/core/i18n'

export interface Cell<Row = AnyRecord> {
  item: Row
  value: any
  index: number
}

/** A record's name. If it has several, the one in the current language. */
const nameOf = (value: any) => {
  const name = value && typeof value === 'object' && 'name' in value ? value.name : value
  return name && typeof name === 'object' ? localName(name) : String(name ?? '')
}
const percentText = (value: any) => formatCount(valueCasts.number(numberOrZero(value), 1), '%')

const texts = {
  text: (value: any) => String(value ?? ''),
  date: (value: any) => formatDate(value),
  datetime: (value: any) => formatDateTime(value),
  money: (value: any) => formatMoney(value),
  /** Money without the currency code. */
  amount: (value: any) => formatMoney(value, ''),
  percent: percentText,
  /** A percentage as a bar. */
  progress: percentText,
  number: (value: any) => (value === null || value === undefined ? '' : formatCount(Number(value))),
  flag: (value: any) => t(value ? 'shared.yes' : 'shared.no'),
  name: nameOf,
  /** The name next to the picture. */
  member: (value: any) => nameOf(value?.user ?? value),
}

export type ColumnKind = keyof typeof texts

export type Tone = 'primary' | 'success' | 'warning' | 'danger' | 'info'

/** A text or message key, and its color. */
export type Badge = [text: string, tone?: Tone | 'secondary' | 'light' | 'dark']

export interface Column<Row = AnyRecord> {
  /** The field to show. A path with dots reads related records, such as `customer.company_name`. */
  key: FieldOf<Row>
  /** Message key. */
  title: string
  /** The message key of a heading above this column and its neighbors with the same group. */
  group?: string
  kind?: ColumnKind
  /** A value that is worked out from the row and replaces the field. */
  value?: (row: Row) => unknown
  text?: (cell: Cell<Row>) => string
  /** Badges that replace the text, for example for a status. */
  badges?: (cell: Cell<Row>) => Badge[]
  /** The property of the list's `extra` with the total of this column. */
  total?: string
  /** For the first column: the message key for the row of totals. The default is "Total". */
  totalsTitle?: string
  /** The field with the currency code, if it is not the tenant's currency. */
  currency?: string
  /** The text for an empty value or 0, such as "--". */
  zero?: string
  /** Shows the sum of the visible rows below the column. A function can work out another value. */
  sum?: boolean | ((rows: Row[]) => number)
  /** Shows below each figure its share of that sum. */
  share?: boolean
  /** A small second line. */
  note?: (cell: Cell<Row>) => string | null | undefined
  /** The text is a link to a page, or runs a function. */
  link?: (cell: Cell<Row>) => RouteLocationRaw | undefined
  open?: (cell: Cell<Row>) => unknown
  /** A small button before the text. Its title is a message key. */
  button?: { icon: string; title: string; run: (cell: Cell<Row>) => unknown; shown?: (row: Row) => unknown }
  /** A click on the heading sorts the list by this column's key. */
  sortable?: boolean
  tone?: Tone
  strong?: boolean
  /** How many rows the cell covers. 0 for a row that is covered by the one above. */
  rowSpan?: (row: Row) => number
}

/** A column that several lists use. A list gives only its differences: `salesColumn({ sortable: true })`. */
export const sharedColumn =
  (column: Column<any>) =>
  <Row>(own?: Partial<Column<NoInfer<Row>>>) =>
    ({ ...column, ...own }) as Column<Row>

export interface Sort {
  key: string
  descending?: boolean
}

/** The special look of a row. */
export interface RowLook {
  tone?: Tone | 'heading' | 'strong' | 'subtotal' | 'total' | 'gap'
  /** The record is no longer active, for example because it was deleted. */
  disabled?: boolean
  /** How many columns the first cell covers. */
  span?: number
  /** How many levels the first cell is indented. */
  indent?: number
}

export type Columns<Row = AnyRecord> = Column<Row>[]
/** For lists with several kinds of records. Each kind has its own fields. */
export type AnyColumns = Column<any>[]

type Kinded = Pick<Column, 'kind'>
export const isMoney = ({ kind }: Kinded) => kind === 'money' || kind === 'amount'
export const isAmount = ({ kind }: Kinded) => isMoney({ kind }) || kind === 'number' || kind === 'percent'

export const figureText = (kind: ColumnKind, value: unknown) => texts[kind](value)

export const cellOf = (column: Column<any>, item: AnyRecord, index: number): Cell<any> => ({
  item,
  index,
  value: column.value ? column.value(item) : valueAt(item, column.key),
})

/** Sorts rows by the values that a column shows. Numbers and dates are compared by value. */
export const sortedBy = <Row extends AnyRecord>(rows: Row[], columns: Column<Row>[], { key, descending }: Sort) => {
  const column = columns.find(shown => shown.key === key)
  if (!column) return rows
  const order = new Intl.Collator(undefined, { numeric: true })
  const valueOf = (row: Row) => cellOf(column, row, 0).value ?? ''
  const compare = (one: unknown, other: unknown) =>
    typeof one === 'number' && typeof other === 'number' ? one - other : order.compare(String(one), String(other))
  return rows.toSorted((one, other) => compare(valueOf(one), valueOf(other)) * (descending ? -1 : 1))
}

export const cellText = (column: Column<any>, cell: Cell<any>) => {
  if (column.text) return column.text(cell)
  if (column.zero !== undefined && !(isAmount(column) ? Number(cell.value) : cell.value)) return column.zero
  if (isMoney(column) && column.currency)
    return formatMoney(cell.value, valueAt(cell.item, column.currency), { currency: column.kind === 'money' })
  return texts[column.kind ?? 'text'](cell.value)
}

export const totalText = (column: Column<any>, extra: unknown) =>
  column.total ? texts[column.kind ?? 'number'](valueAt(extra, column.total)) : ''

export const sumOfColumn = (column: Column<any>, rows: AnyRecord[]) =>
  typeof column.sum === 'function'
    ? column.sum(rows)
    : exactSum(rows.map((row, index) => cellOf(column, row, index).value))

export const pageSum = (column: Column<any>, rows: AnyRecord[]) =>
  column.sum ? texts[column.kind ?? 'number'](sumOfColumn(column, rows)) : ''

interface Head<Row> {
  title: string
  colSpan?: number
  rowSpan?: number
  /** Undefined for the heading of a group. */
  column?: Column<Row>
}

/** One row of headings, or two if columns are grouped. */
export const headRows = <Row>(columns: Column<Row>[]): Head<Row>[][] => {
  const own = (column: Column<Row>): Head<Row> => ({ title: column.title, column })
  const grouped = columns.filter(({ group }) => group)
  if (!grouped.length) return [columns.map(own)]
  const upper: Head<Row>[] = []
  columns.forEach((column, place) => {
    if (!column.group) upper.push({ ...own(column), rowSpan: 2 })
    else if (columns[place - 1]?.group === column.group) upper.at(-1)!.colSpan!++
    else upper.push({ title: column.group, colSpan: 1 })
  })
  return [upper, grouped.map(own)]
}
