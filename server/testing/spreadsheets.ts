import { strFromU8, strToU8, unzipSync, zipSync } from 'fflate'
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

/** The same spreadsheet with other XML in its only sheet, and with more files: as other programs write it, or nobody does. */
export const rewritten = async (
  form: FormData,
  change: (xml: string) => string,
  more: Record<string, Uint8Array> = {},
) => {
  const files = unzipSync(new Uint8Array(await (form.get('file') as File).arrayBuffer()))
  const sheet = 'xl/worksheets/sheet1.xml'
  const changed = zipSync({ ...files, [sheet]: strToU8(change(strFromU8(files[sheet]))), ...more })
  const other = new FormData()
  other.set('file', new File([new Uint8Array(changed)], 'rows.xlsx'))
  return other
}

/** The rows of an exported spreadsheet. */
export const download = async (caller: Caller, path: string) =>
  (await readSheet(Buffer.from(await caller.file(path)))) as Cell[][]
