// Runs a script that starts servers. When it ends, fails or is interrupted, nothing stays of these and their folders.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const folder = mkdtempSync(join(tmpdir(), 'quorvantis-'))
// All processes that the script starts belong to its group.
const work = spawn(process.execPath, ['--import', 'tsx', ...process.argv.slice(2)], {
  stdio: 'inherit',
  detached: true,
  env: { ...process.env, TEST_FOLDER: folder },
})
const endAll = () => {
  try {
    process.kill(-work.pid, 'SIGKILL')
  } catch {
    // All of them have ended.
  }
}
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, endAll)
const [status] = await once(work, 'exit')
endAll()
rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
process.exit(status ?? 1)
