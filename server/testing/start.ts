import { spawn } from 'node:child_process'
import { createServer, type AddressInfo } from 'node:net'
import { temporaryFolder } from './data'

const freePort = () =>
  new Promise<number>(resolve => {
    const server = createServer().listen(0, () => {
      const { port } = server.address() as AddressInfo
      server.close(() => resolve(port))
    })
  })

/** Starts the built suite with its sample company as users start it, or another `program` of the suite. */
export const startSuite = async (environment: Record<string, string> = {}, program = ['scripts/start.mjs']) => {
  const port = await freePort()
  const mails = temporaryFolder()
  const running = spawn(process.execPath, program, {
    env: {
      ...process.env,
      NODE_ENV: 'production',
      PORT: String(port),
      DATA_DIR: temporaryFolder(),
      MAIL_FOLDER: mails,
      // Tests must not reach any other host.
      MAP_TILE_HOST: '',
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
