import type { MaybeRefOrGetter } from 'vue'
import type { RouteLocationRaw } from 'vue-router'
import type { Chart, MapChart } from '@/components/charts/chart'
import type { ExportTableData } from '@/components/export/table'
import type { SmartFilterDefinition } from '@/components/filter/definition'
import type { Column, RowLook, Tone } from '@/components/list/columns'

/** A fixed value, or one that is made from the answer. */
type FromAnswer<Answer, T> = T | ((answer: Answer) => T)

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
  /** For an amount in another currency, which the label names. */
  currency?: string
  precision?: number
  /** A text or message key for a small line below the figure. */
  note?: string
  /** A page with more about the figure. */
  link?: RouteLocationRaw
  /** The message key for the text of the link. The default is "View More". */
  linkText?: string
}

/**
 * A chart with a heading and a line of explanation, which are texts or message keys. On wide screens `thirds` is its
 * part of a row; the default is the whole row.
 */
export type TitledChart = (Chart | MapChart) & { title?: string; note?: string; thirds?: 1 | 2 }

/** Single filters, and lists of filters that may change, such as those for record access. */
export type ReportFilters = (SmartFilterDefinition | MaybeRefOrGetter<SmartFilterDefinition[]>)[]

export const reportViews = {
  table: { key: 'shared.table', value: 'table', icon: 'la-list' },
  chart: { key: 'shared.chart', value: 'chart', icon: 'la-chart-bar' },
}

export type ReportView = keyof typeof reportViews

/** How a report can be exported. Spreadsheets from the server are identified by their file name. */
export interface ReportExport {
  /**
   * The table as a document or spreadsheet, made in the browser. True uses the table's columns; a function returns
   * another table.
   */
  table?: true | (() => Pick<ExportTableData, 'columns' | 'rows'>)
  /** A spreadsheet from the server, offered in the export menu. */
  menu?: string
  /** A spreadsheet from the server, offered by a separate button. */
  button?: string
  /** A spreadsheet from the server that is divided into parts. The user chooses one in a dialog. */
  parts?: string
  partSize?: number
  /** Cards, charts and tables as a document that looks like the screen. "preview" shows it first. */
  pdf?: true | 'preview'
}

/** How a report shows its answer. */
export interface ReportContent<Answer, Row> {
  cards?: FromAnswer<Answer, Card[]>
  charts?: (answer: Answer) => TitledChart | TitledChart[]
  columns?: FromAnswer<Answer, Column<Row>[]>
  /** The rows, if they are not those that the report itself finds in the answer. */
  rows?: FromAnswer<Answer, Row[]>
  rowLook?: (row: Row) => RowLook | undefined
}
