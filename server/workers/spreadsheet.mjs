// Reads one spreadsheet in a process of its own. A hostile file can end that process, but not the server.
import { Worker } from 'node:worker_threads'
import { readSheet } from 'read-excel-file/node'
import { tellingErrors } from '../../contract/sheet-errors.mjs'

const mostRows = 20_000
const mostColumns = 500
const mostMemory = 768 * 2 ** 20

// Unpacked bytes are not part of the heap, so the heap's limit does not apply. And this thread may be too busy to check
// the memory.
new Worker(`setInterval(() => process.memoryUsage.rss() > ${mostMemory} && process.kill(process.pid, 'SIGKILL'), 20)`, {
  eval: true,
}).unref()

process.once('message', async bytes => {
  const sheet = await Promise.resolve(bytes)
    .then(tellingErrors)
    .then(file => readSheet(Buffer.from(file)))
    .catch(() => undefined)
  // The first row holds the headings.
  const tooLarge = sheet && (sheet.length > mostRows + 1 || sheet.some(row => row.length > mostColumns))
  process.send(tooLarge ? { tooLarge } : { sheet }, () => process.exit())
})
