import type { AnyRecord } from '@/core/crud'
import { groupsOf } from '@contract/groups'

/** One direction of a grid. */
export interface Axis<Entry> {
  /** The field that says where an entry belongs. */
  key: keyof Entry & string
  /** What a row or column is called, by its first entry; by default the field's value. */
  title?: (entry: Entry) => string
  /** These and no others, in this order, as the months of a year; by default what the entries have. */
  fixed?: { key: string | number; title: string }[]
  /** Of fixed rows, as those of a page: the entries of other rows count in the totals too. */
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
  // Totals are those of what is shown.
  const shown = entries.filter(
    entry => (down.othersCount || rowKeys.has(keyOf(down, entry))) && columnKeys.has(keyOf(across, entry)),
  )
  const byRow = groupsOf(shown, entry => keyOf(down, entry))
  return {
    rows,
    columns,
    /** The entries of a cell; without a row or column, those of all. */
    at: (row?: string, column?: string) =>
      (row === undefined ? shown : (byRow.get(row) ?? [])).filter(
        entry => column === undefined || keyOf(across, entry) === column,
      ),
  }
}
