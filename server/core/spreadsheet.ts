import { fork } from 'node:child_process'
import { storable } from './query'
import { invalid } from './refusal'
import { SentFile } from './sent-file'
import { oneAtATime, workerFile } from './workers'

const readApart = (bytes: Uint8Array) =>
  new Promise<{ sheet?: unknown[][]; tooLarge?: boolean }>((resolve, reject) => {
    const reader = fork(workerFile('spreadsheet'), {
      execArgv: ['--max-old-space-size=512'],
      serialization: 'advanced',
      stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
      timeout: 40_000,
      killSignal: 'SIGKILL',
    })
    reader.on('message', answer => resolve(answer as object))
    reader.on('error', reject)
    // Only its limits of memory and time end it by a signal.
    reader.on('close', (code, signal) =>
      signal ? resolve({ tooLarge: true }) : reject(new Error(`The reader of spreadsheets ended with ${code}`)),
    )
    reader.send(bytes)
  })

const inTurn = oneAtATime()

/**
 * The cells of an uploaded file's first sheet. Files are read one at a time, so that the limits hold for all together.
 */
export const readSpreadsheet = async (file: unknown) => {
  if (!(file instanceof SentFile)) throw invalid({ file: 'required' })
  const { sheet, tooLarge } = await inTurn(async () => readApart(file.bytes))
  if (!sheet) throw invalid({ file: tooLarge ? 'too_many_rows' : 'not_spreadsheet' })
  return sheet.map(row => row.map(cell => (typeof cell === 'string' ? storable(cell) : cell)))
}
