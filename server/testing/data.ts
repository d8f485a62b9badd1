import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/**
 * Workers are ended without warning and cannot delete their folders. So these lie in a folder that the process which
 * started the workers deletes.
 */
export const folderOfRun = () => {
  if (!process.env.TEST_FOLDER) {
    const folder = (process.env.TEST_FOLDER = mkdtempSync(join(tmpdir(), 'quorvantis-')))
    process.on('exit', () => rmSync(folder, { recursive: true, force: true }))
  }
  return process.env.TEST_FOLDER
}

export const temporaryFolder = () => mkdtempSync(join(folderOfRun(), 'data-'))

/** The first start of an embedded database is slow, so each test file works on a copy of a prepared one. */
export const copyData = (prepared: string) => {
  const folder = temporaryFolder()
  cpSync(prepared, folder, { recursive: true, filter: path => !path.endsWith('.socket') })
  return folder
}
