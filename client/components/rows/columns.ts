import { numberOrZero, valueCasts } from '@contract/values'
import type { ValidationRule } from '@vuelidate/core'
import { toRaw, type Component } from 'vue'
import { ruleMessage } from '@/components/page/ValidateInput.vue'
import type { AnyRecord } from '@/core/crud'
import { currencyPrecision, formatCount, formatMoney } from '@/core/format'

/** The same value for all rows, or a function of the row. */
type ByRow<Row, Value> = Value | ((row: Row) => Value)

type Rules = Record<string, ValidationRule | ((value: any) => boolean)>

export interface RowsColumn<Row = AnyRecord> {
  /** A field of the row. Names that are not fields begin with an underscore. */
  key: (keyof Row & string) | `_${string}`
  /** A text or message key. */
  title: string
  /** Quantities have three decimals. Money has as many as its currency. */
  type?: 'text' | 'textarea' | 'number' | 'quantity' | 'money' | 'checkbox' | 'date' | 'select'
  /** A control for this column, such as a picker. It gets `modelValue` and the `attributes`. */
  control?: Component
  /** Props for the control: `min`, `max`, `decimals` and `unit` for numbers, `options` for selects. */
  attributes?: ByRow<Row, AnyRecord>
  /** Shows a text that cannot be edited, such as the total of a line. */
  text?: (row: Row) => string
  /** A small text below the cell, such as the amount in the company's currency or the available stock. */
  note?: (row: Row) => string | false | null | undefined
  rules?: ByRow<Row, Rules>
  /** Texts for broken rules that replace the usual ones. */
  messages?: Record<string, string>
  disabled?: ByRow<Row, boolean>
  hidden?: boolean
  /** Reads the value if it is not stored under the column's key, for example in a nested object. */
  get?: (row: Row) => unknown
  set?: (row: Row, value: any) => void
  /** Called after the user has changed the cell. It can set other fields of the row. */
  changed?: (row: Row, value: any) => void
  /** Shows the sum below the column, or another text. */
  total?: boolean | ((rows: Row[]) => string)
  /** A CSS length. Numbers and dates have one. The other columns divide the remaining width. */
  width?: string
}

export type RowsColumns<Row = AnyRecord> = RowsColumn<Row>[]

/** A figure below the rows, such as the tax of a document. */
export interface SummaryLine {
  /** A text or message key. */
  label: string
  text: string
  note?: string | false
  strong?: boolean
  hidden?: boolean
}

export const byRow = <Value>(described: ByRow<any, Value>, row: AnyRecord) =>
  (typeof described === 'function' ? (described as (row: AnyRecord) => Value)(row) : described) as Value

export const valueOf = ({ key, get }: RowsColumn<any>, row: AnyRecord) => (get ? get(row) : row[key])

export const isFigure = ({ type }: RowsColumn<any>) => type === 'number' || type === 'quantity' || type === 'money'

export const decimalsOf = ({ type }: RowsColumn<any>, currency?: string) =>
  type === 'money' ? currencyPrecision(currency) : type === 'quantity' ? 3 : undefined

/** Whether a cell is required. Any row can be used, because rules that depend on the row always have the same names. */
export const isRequired = ({ rules }: RowsColumn<any>, row: AnyRecord) => 'required' in (byRow(rules, toRaw(row)) ?? {})

/** The text of the first rule that a cell breaks. */
export const brokenRule = (column: RowsColumn<any>, row: AnyRecord) => {
  const { rules, messages } = column
  for (const [name, rule] of Object.entries<any>(byRow(rules, row) ?? {})) {
    if (!(rule.$validator ?? rule)(valueOf(column, row), row))
      return messages?.[name] ?? ruleMessage(name, rule.$params)
  }
}

export const totalOf = (column: RowsColumn<any>, rows: AnyRecord[], currency?: string) => {
  if (typeof column.total === 'function') return column.total(rows)
  if (!column.total) return ''
  const sum = rows.reduce((sum, row) => sum + numberOrZero(valueOf(column, row)), 0)
  return column.type === 'money' ? formatMoney(sum, currency) : formatCount(valueCasts.number(sum, 3))
}

/** The column that shows the server's error for a field. An error for `item_id` belongs to the picker of `item`. */
export const columnOfField = (columns: RowsColumn<any>[], field = '') =>
  columns.find(({ key }) => [key, `${key}_id`, `${key}_ids`].includes(field)) ?? columns[0]
