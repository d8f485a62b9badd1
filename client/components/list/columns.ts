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

/** A record's name, in the current language where it has several. */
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
  /** Money without the code of its currency. */
  amount: (value: any) => formatMoney(value, ''),
  percent: percentText,
  /** A percentage as a bar. */
  progress: percentText,
  number: (value: any) => (value === null || value === undefined ? '' : formatCount(Number(value))),
  flag: (value: any) => t(value ? 'shared.yes' : 'shared.no'),
  name: nameOf,
  /** The name beside the picture. */
  member: (value: any) => nameOf(value?.user ?? value),
}

export type ColumnKind = keyof typeof texts

export type Tone = 'primary' | 'success' | 'warning' | 'danger' | 'info'

/** A text or message key, and the colour that stands for it. */
export type Badge = [text: string, tone?: Tone | 'secondary' | 'light' | 'dark']

export interface Column<Row = AnyRecord> {
  /** The field shown; a dotted path reaches into relations, as `customer.company_name`. */
  key: FieldOf<Row>
  /** Message key. */
  title: string
  /** Message key of a head that stands over this column and its neighbours of the same group. */
  group?: string
  kind?: ColumnKind
  /** What is reckoned from the row, in place of a field. */
  value?: (row: Row) => unknown
  text?: (cell: Cell<Row>) => string
  /** In place of a text, as for states. */
  badges?: (cell: Cell<Row>) => Badge[]
  /** The figure of the list's `extra` that stands under this column. */
  total?: string
  /** Of the first column: what the row of totals is called, in place of "Total". A message key. */
  totalsTitle?: string
  /** Other money than the tenant's: the field that holds its code. */
  currency?: string
  /** What stands for nothing or 0, as "--". */
  zero?: string
  /** The sum of the rows shown stands under this column, or what this makes of them. */
  sum?: boolean | ((rows: Row[]) => number)
  /** Below each figure stands its part of that sum. */
  share?: boolean
  /** A small second line. */
  note?: (cell: Cell<Row>) => string | null | undefined
  /** The text leads to a page, or does something. */
  link?: (cell: Cell<Row>) => RouteLocationRaw | undefined
  open?: (cell: Cell<Row>) => unknown
  /** A small button before the text; its title is a message key. */
  button?: { icon: string; title: string; run: (cell: Cell<Row>) => unknown; shown?: (row: Row) => unknown }
  /** A click on the head asks for the rows in the order of its key. */
  sortable?: boolean
  tone?: Tone
  strong?: boolean
  /** How many rows the cell covers; 0 for a row that is covered. */
  rowSpan?: (row: Row) => number
}

/** A column as several lists have it; a list says only where its own differs: `salesColumn({ sortable: true })`. */
export const sharedColumn =
  (column: Column<any>) =>
  <Row>(own?: Partial<Column<NoInfer<Row>>>) =>
    ({ ...column, ...own }) as Column<Row>

export interface Sort {
  key: string
  descending?: boolean
}

/** How a row stands out. */
export interface RowLook {
  tone?: Tone | 'heading' | 'strong' | 'subtotal' | 'total' | 'gap'
  /** Its record counts no more, as one that was deleted. */
  disabled?: boolean
  /** How many columns its first cell covers. */
  span?: number
  /** How many steps its first cell is set in. */
  indent?: number
}

export type Columns<Row = AnyRecord> = Column<Row>[]
/** Of a list that serves several kinds of records: each names its own fields. */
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

/** The same rows in the order of what a column shows; numbers and dates by their worth. */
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
  /** The head of a group has none. */
  column?: Column<Row>
}

/** One row of heads, or two where columns stand in groups. */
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
