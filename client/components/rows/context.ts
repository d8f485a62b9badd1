import type { InjectionKey, Ref } from 'vue'
import type { AnyRecord } from '@/core/crud'

/** True for controls in an editor of rows. */
export const inRowsKey: InjectionKey<boolean> = Symbol('in rows')

/** Nobody has typed in this line of a document yet. In `_typed` the editor notes that somebody has, before he names an item. */
export const isUntouched = ({ item, item_id, itemizable_id, name, _typed }: AnyRecord) =>
  ![item, item_id, itemizable_id, name, _typed].some(Boolean)

/**
 * Enter in the last cell adds a row. As long as nobody has typed in it, it counts for nothing and is not sent. A single
 * row always counts.
 */
export const filledRows = <Row extends AnyRecord>(rows: Row[], isBlank: (row: Row) => boolean = isUntouched) =>
  rows.slice(0, Math.max(1, rows.findLastIndex(row => !isBlank(row)) + 1))

/** The name of the column that contains a picker. */
export const cellNameKey: InjectionKey<Ref<string>> = Symbol('cell name')
