import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const alive = (pid: number) => {
  try {
    process.kill(pid, 0)
    return true
  } catch {
    return false
  }
}

/** Two processes on one embedded database would destroy it. */
export const claimFolder = (folder: string) => {
  const claim = join(folder, 'in-use-by')
  const holder = existsSync(claim) ? Number(readFileSync(claim, 'utf8')) : 0
  if (holder && holder !== process.pid && alive(holder)) {
    console.error(`The data folder "${folder}" is in use by process ${holder}. Choose another with DATA_DIR.`)
    process.exit(1)
  }
  mkdirSync(folder, { recursive: true })
  writeFileSync(claim, String(process.pid))
  process.on('exit', () => rmSync(claim, { force: true }))
}
