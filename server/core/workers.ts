import { fileURLToPath } from 'node:url'

/** This path is right for this file and for the built server. */
const folder = '../../server/workers'

/** The path of a program that runs beside the server and is not compiled. */
export const workerFile = (name: string) => fileURLToPath(new URL(`${folder}/${name}.mjs`, import.meta.url))

/** Runs each piece of work when the one before has ended, whether that failed or not. */
export const oneAtATime = () => {
  let last: Promise<unknown> = Promise.resolve()
  return <T>(work: () => Promise<T>) => {
    const result = last.then(work)
    last = result.catch(() => {})
    return result
  }
}
