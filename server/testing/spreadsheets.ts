import writeExcelFile from 'write-excel-file/node'

/** Rows as the form with which a spreadsheet is uploaded. */
export const upload = async (rows: (string | number | null)[][]) => {
  const form = new FormData()
  form.set('file', new File([new Uint8Array(await writeExcelFile(rows).toBuffer())], 'rows.xlsx'))
  return form
}
