import type { AssetOperationType } from '@contract/assets'
import { roundMoney } from '@contract/money'
import { credit, debit, restTo, type AccountRef, type Line } from '../books'

export interface Entry {
  type: AssetOperationType | 'deprecation'
  date: Date
  amount: number
  /** The account that receives the money from a sale. */
  account_id?: number | null
}

/** An asset's cost on its main account, and how much of it has been depreciated. */
interface Standing {
  cost: number
  depreciated: number
}

export const disposes = ({ type }: Entry) => type === 'sell' || type === 'write_off'

/** If entries have the same moment, depreciation comes first and disposal last. */
const rank = (entry: Entry) => (entry.type === 'deprecation' ? 0 : disposes(entry) ? 2 : 1)

/** The entries sorted by date, each with the asset's values before it. */
export const lifeOf = <E extends Entry>(price: number, entries: E[], currency: string) => {
  let before: Standing = { cost: price, depreciated: 0 }
  return entries
    .toSorted((a, b) => a.date.getTime() - b.date.getTime() || rank(a) - rank(b))
    .map(entry => {
      const bookValue = roundMoney(before.cost - before.depreciated, currency)
      const difference = entry.type === 'reevaluate' ? roundMoney(entry.amount - bookValue, currency) : 0
      const step = { ...entry, ...before, bookValue, difference }
      before = {
        cost: roundMoney(before.cost + difference, currency),
        depreciated: roundMoney(before.depreciated + (entry.type === 'deprecation' ? entry.amount : 0), currency),
      }
      return step
    })
}

export type Step = ReturnType<typeof lifeOf<Entry>>[number]

export const linesOf = (
  { type, amount, account_id, cost, depreciated, difference }: Step,
  main: AccountRef,
): Line[] => {
  if (type === 'deprecation') return [debit('depreciation', amount), credit('depreciated', amount)]
  if (type === 'reevaluate')
    return difference > 0
      ? [debit(main, difference), credit('revaluation', difference)]
      : [debit('assetResult', -difference), credit(main, -difference)]
  const proceeds = account_id ? [debit(account_id, amount)] : []
  return [...proceeds, debit('depreciated', depreciated), credit(main, cost), restTo('assetResult')]
}
