// Compares what people see in a former version and in this working copy. docs/guide/tests.md tells how to read it.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { folderOfRun } from '../../server/testing/data'

/** Everything lies in this folder, which goes when this process ends. */
folderOfRun()
// The work has a process group of its own, so that nothing of it stays when it fails or is interrupted.
const work = spawn(process.execPath, ['--import', 'tsx', 'scripts/what-changed/compare.ts', ...process.argv.slice(2)], {
  stdio: 'inherit',
  detached: true,
})
const endAll = () => {
  try {
    process.kill(-work.pid!, 'SIGKILL')
  } catch {
    // All of it has ended.
  }
}
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, endAll)
const [status] = await once(work, 'exit')
endAll()
process.exit(status ?? 1)
