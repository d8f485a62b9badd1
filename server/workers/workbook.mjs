// Writes one long spreadsheet in a thread of its own. Its parts come one after the other, and then `null`.
import { parentPort } from 'node:worker_threads'
import writeExcelFile from 'write-excel-file/node'

const parts = []
parentPort.on('message', async part => {
  if (part) return void parts.push(part)
  // The first part has the headings and the widths of the columns.
  const [[, options]] = parts
  const cells = parts.flatMap(([cells]) => cells)
  parentPort.postMessage(new Uint8Array(await writeExcelFile(cells, options).toBuffer()))
})
