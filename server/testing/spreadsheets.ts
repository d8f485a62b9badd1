import { readSheet } from 'read-excel-file/node'
import writeExcelFile from 'write-excel-file/node'
import type { Caller } from './company'

type Cell = string | number | Date | null

/** The form by which a spreadsheet with these rows is uploaded. */
export const upload = async (rows: Cell[][]) => {
  const form = new FormData()
  form.set(
    'file',
    new File([new Uint8Array(await writeExcelFile(rows, { dateFormat: 'yyyy-mm-dd' }).toBuffer())], 'rows.xlsx'),
  )
  return form
}

/** The rows of an exported spreadsheet. */
export const download = async (caller: Caller, path: string) =>
  (await readSheet(Buffer.from(await caller.file(path)))) as Cell[][]
