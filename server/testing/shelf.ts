import { createHash } from 'node:crypto'
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
} from 'node:fs'
import { join, resolve } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { claimFolder, FolderInUse } from '../core/folder'

const shelf = resolve('node_modules/.cache/prepared-data')
const keptFor = 3_600_000

const turnAt = async (folder: string): Promise<() => void> => {
  try {
    return await claimFolder(folder)
  } catch (error) {
    if (!(error instanceof FolderInUse)) throw error
  }
  await setTimeout(100 + Math.random() * 400)
  return turnAt(folder)
}

/** A folder that several processes need. One of them makes it, completely or not at all, and the others wait. */
export const madeOnce = async (place: string, make: (folder: string) => Promise<unknown>) => {
  if (existsSync(place)) return place
  const release = await turnAt(`${place}-turn`)
  try {
    if (existsSync(place)) return place
    const made = mkdtempSync(`${place}-new-`)
    await make(made)
    renameSync(made, place)
    return place
  } finally {
    release()
  }
}

/** A folder that is made once and used again in later runs. Old ones are deleted when a new one is made. */
export const kept = async (name: string, make: (folder: string) => Promise<unknown>) => {
  mkdirSync(shelf, { recursive: true })
  const place = await madeOnce(join(shelf, name), folder => {
    for (const old of readdirSync(shelf).map(entry => join(shelf, entry)))
      if (Date.now() - statSync(old).mtimeMs > keptFor) rmSync(old, { recursive: true, force: true })
    return make(folder)
  })
  utimesSync(place, new Date(), new Date())
  return place
}

export const fingerprint = (files: string[], more = '') => {
  const hash = createHash('sha256').update(more)
  for (const file of files) hash.update(readFileSync(file))
  return hash.digest('hex').slice(0, 16)
}
