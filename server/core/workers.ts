import { fileURLToPath } from 'node:url'

/** Seen from this file and from the built server alike. */
const folder = '../../server/workers'

/** A program that runs beside the server, as it is written. */
export const workerFile = (name: string) => fileURLToPath(new URL(`${folder}/${name}.mjs`, import.meta.url))

/** Each piece of work begins when the one before has ended, however that ended. */
export const oneAtATime = () => {
  let last: Promise<unknown> = Promise.resolve()
  return <T>(work: () => Promise<T>) => {
    const result = last.then(work)
    last = result.catch(() => {})
    return result
  }
}
