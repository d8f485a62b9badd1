import type { MaybeRefOrGetter } from 'vue'
import type { RouteLocationRaw } from 'vue-router'
import type { Chart, MapChart } from '@/components/charts/chart'
import type { ExportTableData } from '@/components/export/table'
import type { SmartFilterDefinition } from '@/components/filter/definition'
import type { Column, RowLook, Tone } from '@/components/list/columns'

/** Known beforehand, or made from the answer. */
export type FromAnswer<Answer, T> = T | ((answer: Answer) => T)

export const fromAnswer = <Answer, T>(given: FromAnswer<Answer, T> | undefined, answer: Answer | undefined) =>
  typeof given === 'function' ? (answer === undefined ? undefined : (given as (answer: Answer) => T)(answer)) : given

export interface Card {
  /** A text or message key. */
  label: string
  value?: number | string | null
  icon?: string
  tone?: Tone | 'text' | 'text-muted'
  /** The figure is an amount in the tenant's currency. */
  money?: boolean
  precision?: number
  /** A small line under the figure: a text or message key. */
  note?: string
  /** Where there is more about the figure. */
  link?: RouteLocationRaw
  /** What the link says, in place of "View More": a message key. */
  linkText?: string
}

/**
 * Under a heading and a line of explanation, which are texts or message keys. On a wide screen it takes its thirds of a
 * row, by default all of them.
 */
export type TitledChart = (Chart | MapChart) & { title?: string; note?: string; thirds?: 1 | 2 }

/** Single filters, and lists that may change, as those of record access. */
export type ReportFilters = (SmartFilterDefinition | MaybeRefOrGetter<SmartFilterDefinition[]>)[]

export const reportViews = {
  table: { key: 'shared.table', value: 'table', icon: 'la-list' },
  chart: { key: 'shared.chart', value: 'chart', icon: 'la-chart-bar' },
}

export type ReportView = keyof typeof reportViews

/** How a report leaves the screen. The server's spreadsheets are named by their file. */
export interface ReportExport {
  /** The table as a document or a spreadsheet, made here: that of the columns, or this one. */
  table?: true | (() => Pick<ExportTableData, 'columns' | 'rows'>)
  /** The server's spreadsheet, from the export menu. */
  menu?: string
  /** The server's spreadsheet, at one click. */
  button?: string
  /** The server's spreadsheet in parts, one of which is chosen in a dialog. */
  parts?: string
  partSize?: number
  /** Cards, charts and tables as they look, in a document; "preview" waits for a click before it prints. */
  pdf?: true | 'preview'
}

/** What a report shows of its answer. */
export interface ReportContent<Answer, Row> {
  cards?: FromAnswer<Answer, Card[]>
  charts?: (answer: Answer) => TitledChart | TitledChart[]
  columns?: FromAnswer<Answer, Column<Row>[]>
  /** Where they are not the rows that the report finds in its answer. */
  rows?: FromAnswer<Answer, Row[]>
  rowLook?: (row: Row) => RowLook | undefined
}
