import type { AnyRecord } from '@/core/crud'
import { groupsOf } from '@contract/groups'

/** The rows or the columns of a grid. */
export interface Axis<Entry> {
  /** The field that decides to which row or column an entry belongs. */
  key: keyof Entry & string
  /** The name of a row or column, taken from its first entry. The default is the field's value. */
  title?: (entry: Entry) => string
  /**
   * Exactly these rows or columns in this order, such as the months of a year. The default is all that the entries
   * have.
   */
  fixed?: { key: string | number; title: string }[]
  /** For fixed rows, such as those of a page: entries of other rows are included in the totals. */
  othersCount?: boolean
}

const keyOf = <Entry extends AnyRecord>({ key }: Axis<Entry>, entry: Entry) => String(entry[key] ?? '')

const headsOf = <Entry extends AnyRecord>(entries: Entry[], axis: Axis<Entry>) =>
  axis.fixed?.map(({ key, title }) => ({ key: String(key), title })) ??
  [...groupsOf(entries, entry => keyOf(axis, entry))].map(([key, [first]]) => ({
    key,
    title: (axis.title?.(first) ?? key) || 'shared.unknown',
  }))

export const pivot = <Entry extends AnyRecord>(entries: Entry[], down: Axis<Entry>, across: Axis<Entry>) => {
  const [rows, columns] = [headsOf(entries, down), headsOf(entries, across)]
  const [rowKeys, columnKeys] = [rows, columns].map(heads => new Set(heads.map(({ key }) => key)))
  // Totals include only what is shown.
  const shown = entries.filter(
    entry => (down.othersCount || rowKeys.has(keyOf(down, entry))) && columnKeys.has(keyOf(across, entry)),
  )
  const byRow = groupsOf(shown, entry => keyOf(down, entry))
  return {
    rows,
    columns,
    /** The entries of a cell. Without a row or column, the entries of all of them. */
    at: (row?: string, column?: string) =>
      (row === undefined ? shown : (byRow.get(row) ?? [])).filter(
        entry => column === undefined || keyOf(across, entry) === column,
      ),
  }
}
