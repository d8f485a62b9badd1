import { readSheet } from 'read-excel-file/node'
import { say, fieldLabel } from './texts'
import type { Context } from './context'
import { invalid, type FieldErrors } from './refusal'

export interface SheetRow<Column extends string> {
  /** As the spreadsheet program counts it. */
  number: number
  values: Record<Column, string>
}

const plain = (value: unknown) =>
  String(value ?? '')
    .trim()
    .toLowerCase()

/**
 * The rows of an uploaded spreadsheet. Its first row names the columns, in either language and any order; a file that
 * lacks one is refused with the names that are expected.
 */
export const readUploadedSheet = async <const Column extends string>(
  { body, locale }: Context,
  columns: readonly Column[],
): Promise<SheetRow<Column>[]> => {
  const { file } = body
  if (!(file instanceof File)) throw invalid({ file: 'required' })
  const sheet = await readSheet(Buffer.from(await file.arrayBuffer())).catch(() => undefined)
  if (!sheet) throw invalid({ file: 'not_spreadsheet' })
  const headings = (sheet[0] ?? []).map(plain)
  const places = columns.map(column => {
    const names = [column, fieldLabel('en', column), fieldLabel('ar', column)].map(plain)
    return headings.findIndex(heading => names.includes(heading))
  })
  if (places.includes(-1)) {
    const expected = columns.map(column => fieldLabel(locale, column)).join(', ')
    throw invalid({ file: { text: `${say(locale, 'sheet_columns')}: ${expected}` } })
  }
  const rows = sheet.slice(1).map((cells, index) => ({
    number: index + 2,
    values: Object.fromEntries(
      columns.map((column, position) => [column, String(cells[places[position]] ?? '').trim()]),
    ) as Record<Column, string>,
  }))
  const filled = rows.filter(({ values }) => Object.values(values).some(Boolean))
  if (!filled.length) throw invalid({ file: 'required' })
  return filled
}

const mostShown = 20

/** Refuses an import with the wrong field of each row, as many as a person reads. */
export const refuseRows = ({ locale }: Context, wrong: { number: number; errors: FieldErrors }[]) => {
  const named = wrong.slice(0, mostShown).map(({ number, errors }) => {
    const texts = Object.entries(errors).map(([field, error]) => say(locale, error, field))
    return [`row_${number}`, { text: `${say(locale, 'row')} ${number}: ${texts.join(', ')}` }]
  })
  if (named.length) throw invalid(Object.fromEntries(named))
}
