import { spawn } from 'node:child_process'

const tool = name => `node_modules/.bin/${name}`

export const style = paths => ({
  name: 'style',
  command: [tool('eslint'), '--no-error-on-unmatched-pattern', '--no-warn-ignored', ...paths],
})

export const format = paths => ({
  name: 'format',
  command: [tool('prettier'), '--check', '--ignore-unknown', '--log-level', 'warn', ...paths],
})

/** Without paths, checks everything. */
export const types = (paths = []) => ({
  name: 'types',
  command: [process.execPath, '--max-old-space-size=8192', '--max-semi-space-size=128', 'scripts/types.mjs', ...paths],
})

export const projects = names => names.map(name => `--project=${name}`)

export const tests = (name, wanted, args = [], env = {}) => ({
  name,
  command: [tool('vitest'), 'run', '--passWithNoTests', ...projects(wanted), ...args],
  env,
})

/** Prints the output of a step at its end, since other steps may run at the same time. */
const run = ({ name, command: [program, ...args], env }) =>
  new Promise(resolve => {
    const started = Date.now()
    const running = spawn(program, args, { stdio: ['ignore', 'pipe', 'pipe'], env: { ...process.env, ...env } })
    let output = ''
    for (const stream of [running.stdout, running.stderr])
      stream.setEncoding('utf8').on('data', text => (output += text))
    const end = signal => running.kill(signal)
    process.on('SIGTERM', end)
    running.on('error', error => (output += `${error.message}\n`))
    running.on('close', status => {
      process.off('SIGTERM', end)
      const verdict = `${name}: ${status === 0 ? 'ok' : 'failed'} (${Math.round((Date.now() - started) / 1000)} s)`
      console.log(output + verdict)
      resolve({ ok: status === 0, verdict, output })
    })
  })

/** After a SIGTERM no further step begins. */
let ended = false

/** Runs the steps of a lane one after the other, and the lanes at the same time. All steps run, even if one fails. */
export const runLanes = async lanes => {
  process.once('SIGTERM', () => (ended = true))
  const results = []
  await Promise.all(
    lanes.map(async lane => {
      for (const step of lane) if (!ended) results.push(await run(step))
    }),
  )
  if (ended || results.some(({ ok }) => !ok)) process.exitCode = 1
  return results
}
