import type { Component } from 'vue'
import type { AnyRecord } from '@/core/crud'
import type { Cell } from './columns'

export interface RowAction<Row = AnyRecord> {
  /** Message key. */
  label: string
  /** Name in the line icon set, as "la-pen", or what gives a component. */
  icon?: string | (() => Component)
  danger?: boolean
  /** Which rows offer it; all by default. */
  shown?: (row: Row) => unknown
  /** For which rows it is offered, but cannot be chosen yet. */
  disabled?: (row: Row) => unknown
  run: (row: Row, cell: Cell<Row>) => unknown
}
/** Of a list that serves several kinds of records. */
export type AnyRowAction = RowAction<any>
