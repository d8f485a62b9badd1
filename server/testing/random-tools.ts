import type { Answer } from './company'

/** A record as the API last answered it. */
export type Made = Answer['body']

/** What the random trade lends to its parts: its dice, what it has made of these kinds, and its way of sending. */
export interface Tools<Kind extends string> {
  made: Record<Kind, Map<number, Made>>
  chance: (share: number) => boolean
  pick: <T>(choices: readonly T[]) => T
  some: <T>(make: () => T) => T[]
  figure: (most: number, decimals?: number) => number
  date: () => Date
  money: (currency?: any) => { currency: string; currency_rate: number }
  method: () => object
  send: (verb: 'post' | 'put' | 'delete', kind: Kind, below: unknown[], body?: object) => Promise<Answer>
  on: (
    kind: Kind,
    work: (record: Made) => Promise<Answer>,
    fits?: (record: Made) => unknown,
  ) => () => Promise<Answer> | undefined
}
