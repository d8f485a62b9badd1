import type { AppKey, PermissionKey } from '@contract/apps'
import type { Context } from './context'
import type { Db } from './database'

/** The sample company's people; Omar is the owner. */
export type SampleMember = 'omar' | 'mona' | 'karim' | 'sara' | 'youssef' | 'huda' | 'tarek' | 'layla'

/** So many days ago the sample company's books begin: there is always a year before this one. */
export const firstDay = 380

/** Somebody at work. His requests pass the same rights and checks as a browser's, and answer the `data` of the answer. */
export interface Actor {
  get<T = any>(path: string): Promise<T>
  post<T = any>(path: string, body?: object): Promise<T>
  put<T = any>(path: string, body?: object): Promise<T>
  /** Calls a function of the server in his name. */
  run<T>(work: (context: Context) => Promise<T>): Promise<T>
}

export interface Circumstances {
  /** By default the member's own, or the company's first. */
  branch?: number
  /** When it happens: what `now(context)` and `today(context)` say, and the `created_at` of what is stored. */
  on?: Date
}

/** What the apps get to fill the sample company with. */
export interface Seeding {
  /** The owner's, today. */
  context: Context
  db: Db
  as(member: SampleMember, circumstances?: Circumstances): Actor
  /** The customer who has a login, in the portal. */
  asCustomer(circumstances?: Circumstances): Actor
  /** Gives a member the apps and rights of his job. The representatives share a permission set. */
  grant(member: SampleMember, rights: Partial<Record<AppKey, PermissionKey[]>>): Promise<void>
  memberId(member: SampleMember): Promise<number>
  memberIds(members: readonly SampleMember[]): Promise<number[]>
  /** The same numbers at every start, from 0 up to 1. */
  random(): number
  pick<T>(list: readonly T[]): T
  /** Some minutes after that hour in UTC. Today's hours are drawn into the last few, so that none lies ahead. */
  daysAgo(days: number, hour?: number): Date
  /** How many days ago it was that day of each month since the books began, the oldest first. */
  monthly(day: number): number[]
  /** Ids of the members, the owner first. */
  members: number[]
  /** Cairo, then Alexandria. */
  branches: number[]
  /** Hash of the password with which the sample people log in. */
  password: string
}

export const fixedRandom = (seed: number) => () => {
  seed = (seed + 0x6d2b79f5) | 0
  let mixed = Math.imul(seed ^ (seed >>> 15), 1 | seed)
  mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
  return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
}
