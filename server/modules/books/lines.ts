import { decimalsOf, minorUnits, roundMoney, type CostShare } from '@contract/money'
import type { AccountRef } from './accounts'

/** One line that an event posts. An amount below zero goes to the other side. */
export interface Line {
  account: AccountRef
  debit?: number
  credit?: number
  /** Set these only where they differ from the journal's. */
  currency?: string
  rate?: number
  /** The value in the company's currency, with debit above zero. Set it only if it is not amount times rate. */
  base?: number
  /** The line takes the difference between the other lines in the company's currency. */
  rest?: boolean
  centers?: Pick<CostShare, 'center_id' | 'percentage'>[]
  multi_centers?: boolean
  /** Money that names no document. */
  on_account?: boolean
  notes?: string | null
}

type Details = Omit<Line, 'account' | 'debit' | 'credit'>

export const debit = (account: AccountRef, amount: number, details?: Details): Line => ({
  account,
  debit: amount,
  ...details,
})

/** Here `base` has the sign of the amount: above zero it is a credit. */
export const credit = (account: AccountRef, amount: number, details?: Details): Line =>
  reversed([debit(account, amount, details)])[0]

/** A line for the difference between the other lines, such as a gain from changed exchange rates. */
export const restTo = (account: AccountRef): Line => ({ account, rest: true })

/** The same lines with debit and credit exchanged: a return reverses its invoice. */
export const reversed = (lines: Line[]): Line[] =>
  lines.map(line => ({ ...line, debit: line.credit, credit: line.debit, base: line.base && -line.base }))

/**
 * A line in minor units such as cents, with debit above zero: `amount` in its own currency, `worth` in the company's.
 */
export type Valued<L> = L & { currency: string; rate: number; amount: number; worth: number }

export const fromMinor = (units: number, currency: string) => units / 10 ** decimalsOf(currency)

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0)

/**
 * Rounds lines and balances them. The difference from rounding goes to the largest line of income or expense, or else
 * to the largest line. If the difference is too large for rounding, the result is undefined.
 */
export const balanced = <L extends Line & { isResult?: boolean }>(
  lines: L[],
  journal: { currency: string; rate: number },
  base: string,
): Valued<L>[] | undefined => {
  const valued = lines.map(line => {
    const currency = line.rest ? base : (line.currency ?? journal.currency)
    const rate = currency === base ? 1 : (line.rate ?? journal.rate)
    const amount = minorUnits(line.debit ?? 0, currency) - minorUnits(line.credit ?? 0, currency)
    return { ...line, currency, rate, amount, worth: 0 }
  })
  const [bearer] = valued
    .filter(line => line.amount && line.base === undefined)
    .sort(
      (a, b) =>
        Number(!!b.isResult) - Number(!!a.isResult) || Math.abs(b.amount * b.rate) - Math.abs(a.amount * a.rate),
    )
  const rest = valued.find(line => line.rest)

  const inOneCurrency = valued.every(({ currency, rate }) => currency === bearer?.currency && rate === bearer.rate)
  if (inOneCurrency && bearer && !rest) {
    const over = sum(valued.map(line => line.amount))
    if (Math.abs(over) > valued.length) return
    bearer.amount -= over
  }
  for (const line of valued)
    line.worth = minorUnits(line.base ?? roundMoney(fromMinor(line.amount, line.currency) * line.rate, base), base)

  const over = sum(valued.map(line => line.worth))
  const taker = rest ?? bearer
  if (over && (!taker || (!rest && Math.abs(over) > valued.length))) return
  if (over) {
    taker.worth -= over
    if (taker.currency === base) taker.amount = taker.worth
  }
  return valued
}
