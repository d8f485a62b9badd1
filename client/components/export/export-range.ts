import type shared from '@/locales/en/shared.json'
import { safeJsonParse } from '@contract/values'

const mostInFile = 500

/** The records after number `from`, up to and including `to`. */
interface ExportRange {
  from: number | null
  to: number | null
}

type SharedText = keyof typeof shared

/** The server's name of a column, and a title: a text or message key. The default is the `shared` text of that name. */
export type ExportColumn = ({ key: SharedText; title?: undefined } | { key: string; title: string }) & {
  /** Not included until somebody chooses it. */
  off?: boolean
}

/** A plain name is a column whose title is the `shared` text with the same name. */
export type OfferedColumns = readonly (SharedText | ExportColumn)[]

export const rangeFrom = (from: number, total: number): ExportRange => ({
  from,
  to: Math.min(from + mostInFile, total),
})

/** Message keys for mistakes in the ends of a range. */
export const rangeErrors = ({ from, to }: ExportRange, total: number): { from?: string; to?: string } => {
  if (from === null || from < 0 || from >= total) return { from: 'shared.export_excel_range_from_value_out_of_range' }
  const span = (to ?? from) - from
  if (span > mostInFile) return { to: 'shared.export_excel_range_reached_max_limit' }
  return span < 1 || span > total ? { to: 'shared.export_excel_range_to_value_out_of_range' } : {}
}

export const keptFlags = (storageKey: string): Record<string, unknown> => ({
  ...safeJsonParse<object>(localStorage.getItem(`${storageKey}_flags`), false),
})

/**
 * The columns of the last choice. Several lists use the same keys in the browser's storage, so only this list's own
 * columns are read.
 */
export const chosenColumns = (columns: ExportColumn[], flags: Record<string, unknown>) =>
  columns.filter(({ key, off }) => flags[key] ?? !off).map(({ key }) => key)
