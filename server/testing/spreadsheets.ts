import { readSheet } from 'read-excel-file/node'
import writeExcelFile from 'write-excel-file/node'
import type { Caller } from './company'

/** Rows as the form with which a spreadsheet is uploaded. */
export const upload = async (rows: (string | number | null)[][]) => {
  const form = new FormData()
  form.set('file', new File([new Uint8Array(await writeExcelFile(rows).toBuffer())], 'rows.xlsx'))
  return form
}

/** The rows of an export. */
export const download = async (caller: Caller, path: string) =>
  (await readSheet(Buffer.from(await caller.file(path)))) as (string | number | null)[][]
