import { cpSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

export const temporaryFolder = () => {
  const folder = mkdtempSync(join(tmpdir(), 'quorvantis-'))
  process.on('exit', () => rmSync(folder, { recursive: true, force: true }))
  return folder
}

/** The first start of an embedded database is slow, so each test file works on a copy of one that is ready. */
export const copyData = (prepared: string) => {
  const folder = temporaryFolder()
  cpSync(prepared, folder, { recursive: true })
  return folder
}
