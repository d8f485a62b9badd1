import { once } from 'node:events'
import { createServer } from 'node:net'

/** What whoever runs the suite has to mend; the message tells it in a sentence. */
export class CannotStart extends Error {}

export const giveUp = (error: unknown): never => {
  console.error(error instanceof CannotStart ? error.message : error)
  process.exit(1)
}

/** Before a first start makes a company: its passwords are told only once, and a start without an address tells none. */
export const checkPort = async (port: number, host: string) => {
  const probe = createServer().listen(port, host)
  await once(probe, 'listening').catch(error => {
    if (error.code === 'EADDRINUSE') throw new CannotStart(`Port ${port} is in use. Choose another with PORT.`)
    throw error
  })
  probe.close()
  await once(probe, 'close')
}
