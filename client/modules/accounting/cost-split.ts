import { roundMoney } from '@contract/money'

export interface Share {
  center_id?: number
  percentage: number | null
  amount: number | null
}

/** A cost center with its share. The share is in `cost` for revenues and expenses, and in `pivot` for journal lines. */
export interface SplitRow {
  id?: number
  code?: string
  name?: string
  is_primary?: boolean
  cost?: Share
  pivot?: Share
}

/** Without a currency it is not rounded. */
export const amountOf = (percentage: number | null, whole: number, currency?: string) => {
  const amount = Math.min(whole, ((percentage ?? 0) * whole) / 100)
  return currency ? roundMoney(amount, currency) : amount
}

export const percentageOf = (amount: number | null, whole: number) =>
  whole ? Math.min(100, ((amount ?? 0) * 100) / whole) : 0
