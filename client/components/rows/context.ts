import type { InjectionKey, Ref } from 'vue'

/** True for controls in an editor of rows. */
export const inRowsKey: InjectionKey<boolean> = Symbol('in rows')

/**
 * Enter in the last cell adds a row. As long as nobody has typed in it, it counts for nothing and is not sent. A single
 * row always counts.
 */
export const filledRows = <Row>(rows: Row[], isBlank: (row: Row) => boolean) =>
  rows.slice(0, Math.max(1, rows.findLastIndex(row => !isBlank(row)) + 1))

/** The name of the column that contains a picker. */
export const cellNameKey: InjectionKey<Ref<string>> = Symbol('cell name')
