import type { Db } from './database'

/** What the seeds of the apps get to fill a sample company with. */
export interface Seeding {
  db: Db
  /** The same numbers at every start, from 0 up to 1. */
  random(): number
  pick<T>(list: readonly T[]): T
  daysAgo(days: number, hour?: number): Date
  /** Ids of the members, the owner first. */
  members: number[]
  branches: number[]
  /** Hash of the password with which every sample member can log in, the owner's. */
  password: string
}

export const fixedRandom = (seed: number) => () => {
  seed = (seed + 0x6d2b79f5) | 0
  let mixed = Math.imul(seed ^ (seed >>> 15), 1 | seed)
  mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
  return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
}
