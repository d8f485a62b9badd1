import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { createServer, type AddressInfo } from 'node:net'
import { temporaryFolder } from './data'

const freePort = () =>
  new Promise<number>(resolve => {
    const server = createServer().listen(0, () => {
      const { port } = server.address() as AddressInfo
      server.close(() => resolve(port))
    })
  })

/** Tests must not reach any other host. */
const environmentOfTests = () => ({ ...process.env, NODE_ENV: 'production', MAP_TILE_HOST: '' })

/** Measurements also start the suite, and include what the disk takes. */
const withoutDisk = () =>
  process.env.VITEST && { NODE_OPTIONS: `${process.env.NODE_OPTIONS ?? ''} --import ./server/testing/unsynced.mjs` }

/** Builds the suite if it has changed, so that no start has to. */
export const buildSuite = async () => {
  const options = { env: environmentOfTests(), stdio: 'inherit' as const }
  const [status] = await once(spawn(process.execPath, ['scripts/start.mjs', '--only-build'], options), 'exit')
  if (status !== 0) throw new Error('The suite cannot be built.')
}

/** Starts the built suite with its sample company as users start it, or another `program` of the suite. */
export const startSuite = async (environment: Record<string, string> = {}, program = ['scripts/start.mjs']) => {
  const port = await freePort()
  const mails = temporaryFolder()
  const running = spawn(process.execPath, program, {
    env: {
      ...environmentOfTests(),
      ...withoutDisk(),
      PORT: String(port),
      DATA_DIR: temporaryFolder(),
      MAIL_FOLDER: mails,
      ...environment,
    },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  const stopped = new Promise<void>(resolve => running.on('exit', () => resolve()))
  await new Promise<void>((resolve, reject) => {
    running.stdout.on('data', text => String(text).includes('http://') && resolve())
    running.on('exit', code => reject(new Error(`The suite did not start (${code}).`)))
  })
  return {
    address: `http://localhost:${port}`,
    mails,
    stop: (signal?: NodeJS.Signals) => (running.kill(signal), stopped),
  }
}
