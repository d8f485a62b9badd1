import { safeJsonParse } from '@contract/values'

export const mostInFile = 500

/** The records from the one after `from` up to `to`. */
export interface ExportRange {
  from: number | null
  to: number | null
}

export interface ExportColumn {
  key: string
  /** A text or message key; by default the `shared` text of the key's name. */
  title?: string
  /** Left out until somebody chooses it. */
  off?: boolean
}

export const rangeFrom = (from: number, total: number): ExportRange => ({
  from,
  to: Math.min(from + mostInFile, total),
})

/** Message keys of what is wrong with the ends of a range. */
export const rangeErrors = ({ from, to }: ExportRange, total: number): { from?: string; to?: string } => {
  if (from === null || from < 0 || from >= total) return { from: 'shared.export_excel_range_from_value_out_of_range' }
  const span = (to ?? from) - from
  if (span > mostInFile) return { to: 'shared.export_excel_range_reached_max_limit' }
  return span < 1 || span > total ? { to: 'shared.export_excel_range_to_value_out_of_range' } : {}
}

export const keptFlags = (storageKey: string): Record<string, unknown> => ({
  ...safeJsonParse<object>(localStorage.getItem(`${storageKey}_flags`), false),
})

/** The columns that were last chosen. Lists share keys, so only a list's own columns are looked up. */
export const chosenColumns = (columns: ExportColumn[], flags: Record<string, unknown>) =>
  columns.filter(({ key, off }) => flags[key] ?? !off).map(({ key }) => key)
