import { numberOrZero, valueCasts } from '@contract/values'
import type { ValidationRule } from '@vuelidate/core'
import { toRaw, type Component } from 'vue'
import { ruleMessage } from '@/components/page/ValidateInput.vue'
import type { AnyRecord } from '@/core/crud'
import { currencyPrecision, formatCount, formatMoney } from '@/core/format'

/** The same for all rows, or a function of the row. */
export type ByRow<Row, Value> = Value | ((row: Row) => Value)

type Rules = Record<string, ValidationRule | ((value: any) => boolean)>

export interface RowsColumn<Row = AnyRecord> {
  /** The field of the row; what is none begins with an underscore. */
  key: (keyof Row & string) | `_${string}`
  /** A text or message key. */
  title: string
  /** A quantity has three decimals, money those of its currency. */
  type?: 'text' | 'textarea' | 'number' | 'quantity' | 'money' | 'checkbox' | 'date' | 'select'
  /** A control of one's own, such as a picker: it takes `modelValue` and the `attributes`. */
  control?: Component
  /** For the control: `min`, `max`, `decimals` and `unit` of a number, `options` of a select. */
  attributes?: ByRow<Row, AnyRecord>
  /** Makes the cell a text that cannot be changed, such as the total of a line. */
  text?: (row: Row) => string
  /** Small, under the cell: the amount in the company's currency, the stock at hand. */
  note?: (row: Row) => string | false | null | undefined
  rules?: ByRow<Row, Rules>
  /** Texts by rule, in place of the usual ones. */
  messages?: Record<string, string>
  disabled?: ByRow<Row, boolean>
  hidden?: boolean
  /** Where the value is not kept under the key, as in a nested object. */
  get?: (row: Row) => unknown
  set?: (row: Row, value: any) => void
  /** After somebody has changed the cell; may fill other fields of the row. */
  changed?: (row: Row, value: any) => void
  /** Under the column: its sum, or a text of one's own. */
  total?: boolean | ((rows: Row[]) => string)
  /** A CSS length. Numbers and dates have one; the other columns share what is left. */
  width?: string
}

export type RowsColumns<Row = AnyRecord> = RowsColumn<Row>[]

/** One figure under the rows, such as the tax of a document. */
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

/** Whether a cell must be filled in, which any row tells: rules that follow the row keep their names. */
export const isRequired = ({ rules }: RowsColumn<any>, row: AnyRecord) => 'required' in (byRow(rules, toRaw(row)) ?? {})

/** What the first rule that a cell breaks has to say. */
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

/** The column that shows what the server has against a field: `item_id` belongs to the picker of `item`. */
export const columnOfField = (columns: RowsColumn<any>[], field = '') =>
  columns.find(({ key }) => [key, `${key}_id`, `${key}_ids`].includes(field)) ?? columns[0]
