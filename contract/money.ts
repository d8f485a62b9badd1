import { valueCasts } from './values'

/** The decimals in which a currency is paid. */
export const decimalsOf = (currency?: string | null) => (currency === 'OMR' || currency === 'JOD' ? 3 : 2)

/** An amount as it can be paid: halves go away from zero. */
export const roundMoney = (amount: number | string, currency?: string | null) =>
  valueCasts.number(amount, decimalsOf(currency)) || 0

/** An amount in whole piasters, cents or fils, in which it can be added and compared without loss. */
export const minorUnits = (amount: number | string, currency?: string | null) =>
  Math.round(roundMoney(amount, currency) * 10 ** decimalsOf(currency))

export const sumMoney = (amounts: (number | string)[], currency?: string | null) =>
  amounts.reduce<number>((sum, amount) => sum + minorUnits(amount, currency), 0) / 10 ** decimalsOf(currency)

/** The part of an amount that a cost center bears. */
export interface CostShare {
  center_id: number
  percentage: number
  amount: number
}

/** Parts of an amount by percentages; those that make up a hundred leave nothing over. */
export const splitMoney = (amount: number, percentages: number[], currency?: string | null) => {
  let [percent, given] = [0, 0]
  return percentages.map(percentage => {
    const upToHere = roundMoney((amount * (percent += percentage)) / 100, currency)
    const part = roundMoney(upToHere - given, currency)
    given = upToHere
    return part
  })
}

/** An amount in parts as large as these weights, which leave nothing over. */
export const spreadMoney = (amount: number, weights: number[], currency?: string | null) => {
  const sum = weights.reduce((total, weight) => total + weight, 0)
  return splitMoney(
    amount,
    weights.map(weight => (sum && weight / sum) * 100),
    currency,
  )
}
