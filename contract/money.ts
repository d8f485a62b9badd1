import { valueCasts } from './values'

/** Currencies whose payments have more or fewer than two decimals. */
const otherDecimals: Record<number, string> = {
  0: 'BIF CLP DJF GNF ISK JPY KMF KRW PYG RWF UGX VND VUV XAF XOF XPF',
  3: 'BHD IQD JOD KWD LYD OMR TND',
}
const decimalsByCurrency = new Map(
  Object.entries(otherDecimals).flatMap(([decimals, codes]) => codes.split(' ').map(code => [code, Number(decimals)])),
)

/** How many decimals a payment in this currency has. */
export const decimalsOf = (currency?: string | null) => decimalsByCurrency.get(currency ?? '') ?? 2

/** Rounds an amount to what can be paid. A half is rounded away from zero. */
export const roundMoney = (amount: number | string, currency?: string | null) =>
  valueCasts.number(amount, decimalsOf(currency)) || 0

/** An amount in the smallest unit, such as cents. These numbers can be added and compared exactly. */
export const minorUnits = (amount: number | string, currency?: string | null) =>
  Math.round(roundMoney(amount, currency) * 10 ** decimalsOf(currency))

/** A factor or unit price with as few decimals as give the same result when it is paid, and at most ten. */
export const fewestDecimals = (exact: number, paid: (short: number) => number, currency?: string | null, first = 0) => {
  for (let decimals = first; ; decimals++) {
    const short = valueCasts.number(exact, decimals)
    if (decimals === 10 || roundMoney(paid(short), currency) === roundMoney(paid(exact), currency)) return short
  }
}

export const sumMoney = (amounts: (number | string)[], currency?: string | null) =>
  amounts.reduce<number>((sum, amount) => sum + minorUnits(amount, currency), 0) / 10 ** decimalsOf(currency)

/** A cost center's part of an amount. */
export interface CostShare {
  center_id: number
  percentage: number
  amount: number
}

/** Splits an amount by percentages. If these add up to a hundred, the parts add up exactly to the amount. */
export const splitMoney = (amount: number, percentages: number[], currency?: string | null) => {
  let [percent, given] = [0, 0]
  return percentages.map(percentage => {
    const upToHere = roundMoney((amount * (percent += percentage)) / 100, currency)
    const part = roundMoney(upToHere - given, currency)
    given = upToHere
    return part
  })
}

/** Splits an amount by weights. The parts add up exactly to the amount. */
export const spreadMoney = (amount: number, weights: number[], currency?: string | null) => {
  const sum = weights.reduce((total, weight) => total + weight, 0)
  return splitMoney(
    amount,
    weights.map(weight => (sum && weight / sum) * 100),
    currency,
  )
}
