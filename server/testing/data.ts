import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** Workers are ended without a word, so their folders lie in one that the process which started them clears away. */
export const folderOfRun = () => {
  if (!process.env.TEST_FOLDER) {
    const folder = (process.env.TEST_FOLDER = mkdtempSync(join(tmpdir(), 'quorvantis-')))
    process.on('exit', () => rmSync(folder, { recursive: true, force: true }))
  }
  return process.env.TEST_FOLDER
}

export const temporaryFolder = () => mkdtempSync(join(folderOfRun(), 'data-'))

/** The first start of an embedded database is slow, so each test file works on a copy of one that is ready. */
export const copyData = (prepared: string) => {
  const folder = temporaryFolder()
  cpSync(prepared, folder, { recursive: true, filter: path => !path.endsWith('.socket') })
  return folder
}
