import type { AppKey, PermissionKey } from '@contract/apps'
import type { Context } from './context'
import type { Db } from './database'

/** The sample company's people; Omar is the owner. */
export type SampleMember = 'omar' | 'mona' | 'karim' | 'sara' | 'youssef' | 'huda' | 'tarek' | 'layla'

/** The sample company's books begin this many days ago, so there is always a full year before the present one. */
export const firstDay = 380

/**
 * One of the sample people at work. His requests pass the same rights and checks as a browser's. They return the `data`
 * of the answer.
 */
export interface Actor {
  get<T = any>(path: string): Promise<T>
  post<T = any>(path: string, body?: object): Promise<T>
  put<T = any>(path: string, body?: object): Promise<T>
  /** Calls a function of the server as this person. */
  run<T>(work: (context: Context) => Promise<T>): Promise<T>
}

export interface Circumstances {
  /** The default is the member's own branch, or the company's first. */
  branch?: number
  /** When it happens: the time that `now(context)` and `today(context)` return, and the `created_at` of new records. */
  on?: Date
}

/** The tools with which apps fill the sample company. */
export interface Seeding {
  /** The owner's context, today. */
  context: Context
  db: Db
  as(member: SampleMember, circumstances?: Circumstances): Actor
  /** The customer who has a login for the portal. */
  asCustomer(circumstances?: Circumstances): Actor
  /** Gives a member the apps and rights of his job. The sales representatives share one permission set. */
  grant(member: SampleMember, rights: Partial<Record<AppKey, PermissionKey[]>>): Promise<void>
  memberId(member: SampleMember): Promise<number>
  memberIds(members: readonly SampleMember[]): Promise<number[]>
  /** A number from 0 up to 1. Every start gets the same series. */
  random(): number
  pick<T>(list: readonly T[]): T
  /**
   * A few minutes after that hour in UTC. For today, the hour is moved into the last few hours, so that no moment lies
   * in the future.
   */
  daysAgo(days: number, hour?: number): Date
  /** For this day of each month since the books began, how many days ago it was. The oldest comes first. */
  monthly(day: number): number[]
  /** Ids of the members, the owner first. */
  members: number[]
  /** Cairo comes first, then Alexandria. */
  branches: number[]
  /** The hash of the sample people's password. */
  password: string
}

export const fixedRandom = (seed: number) => () => {
  seed = (seed + 0x6d2b79f5) | 0
  let mixed = Math.imul(seed ^ (seed >>> 15), 1 | seed)
  mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
  return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
}
