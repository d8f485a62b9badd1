// Reads one spreadsheet in a process of its own. A hostile file can end that process, but not the server.
import { Worker } from 'node:worker_threads'
import { unzipSync } from 'fflate'
import { readSheet } from 'read-excel-file/node'
import { tellingErrors } from '../../contract/sheet-errors.mjs'

const mostRows = 20_000
const mostColumns = 500
const mostUnpacked = 100 * 2 ** 20
/** Of all cells together. Many can show one long text that the file holds only once. */
const mostLetters = 50 * 2 ** 20
const mostMemory = 768 * 2 ** 20

// Unpacked bytes are not part of the heap, so the heap's limit does not apply. And this thread may be too busy to check
// the memory.
new Worker(`setInterval(() => process.memoryUsage.rss() > ${mostMemory} && process.kill(process.pid, 'SIGKILL'), 20)`, {
  eval: true,
}).unref()

// The reader takes a long text in ever smaller pieces while its clock says that one takes long, and begins with the text
// anew at each. A few kilobytes would keep it busy for a minute.
const now = Date.now()
Date.now = () => now

const unpackedSize = file => {
  let size = 0
  unzipSync(file, { filter: ({ originalSize }) => void (size += originalSize) })
  return size
}

const lettersOf = sheet => sheet.flat().reduce((sum, cell) => sum + (typeof cell === 'string' ? cell.length : 0), 0)

const read = async file => {
  if (unpackedSize(file) > mostUnpacked) return { tooLarge: true }
  const sheet = await readSheet(Buffer.from(tellingErrors(file)))
  // The first row holds the headings.
  const tooLong = sheet.length > mostRows + 1 || sheet.some(row => row.length > mostColumns)
  const tooLarge = tooLong || lettersOf(sheet) > mostLetters
  return tooLarge ? { tooLarge } : { sheet }
}

process.once('message', async bytes => {
  const answer = await read(bytes).catch(() => ({}))
  process.send(answer, () => process.exit())
})
