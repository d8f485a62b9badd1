import { exactSum, numberOrZero, percentOf, sumOf } from '@contract/values'

export const figureNames = ['target', 'sales', 'collection', 'expenses', 'profit'] as const
export type FigureName = (typeof figureNames)[number]

type Amounts = Record<FigureName, number>

/** The rate is null if it cannot be worked out. Some figures never have one. */
export type Figures = Record<FigureName, { value: number; rate?: number | null }>

type ByPeriod = Record<string, { total?: number; total_tax?: number } | undefined>
type PeriodTotals = Partial<Record<'targets' | 'sales' | 'collection' | 'expenses', ByPeriod>>

const each = <T>(make: (name: FigureName) => T) =>
  Object.fromEntries(figureNames.map(name => [name, make(name)])) as Record<FigureName, T>

const rateOf = (part: number, whole: number) => (whole ? percentOf(part, whole) : null)

/** Without tax, the tax on the same period's sales is subtracted from the collected amount. */
const amountsOf = (totals: PeriodTotals, key: string, withTax: boolean): Amounts => {
  const total = (name: keyof PeriodTotals) => numberOrZero(totals[name]?.[key]?.total)
  const tax = withTax ? 0 : numberOrZero(totals.sales?.[key]?.total_tax)
  const [collection, expenses] = [exactSum([total('collection'), -tax]), total('expenses')]
  return {
    target: total('targets'),
    sales: exactSum([total('sales'), -tax]),
    collection,
    expenses,
    profit: exactSum([collection, -expenses]),
  }
}

const progressOf = ({ target, sales, collection, expenses, profit }: Amounts, ofYear: boolean): Figures => {
  const progress = (value: number) => ({ value, rate: value || ofYear ? rateOf(value, target) : null })
  return {
    target: { value: target },
    sales: progress(sales),
    collection: progress(collection),
    expenses: { value: expenses },
    profit: { value: profit, rate: rateOf(profit, collection) },
  }
}

/**
 * If a period has no figures in the second year, for example because it is in the future, it has no rate. A whole year
 * always has one.
 */
const changeOf = (before: Amounts, after: Amounts, ofYear: boolean): Figures =>
  each(name => {
    const value = exactSum([after[name], -before[name]])
    return name === 'expenses' ? { value } : { value, rate: after[name] || ofYear ? rateOf(value, before[name]) : null }
  })

/** Two years and the change between them. Each has its periods followed by its total. */
export const compareYears = (totals: PeriodTotals, years: [number, number], periods: number, withTax: boolean) => {
  const [first, second] = years.map(year => {
    const parts = Array.from({ length: periods }, (_, index) => amountsOf(totals, `${year}-${index + 1}`, withTax))
    return [...parts, each(name => sumOf(parts, name))]
  })
  return {
    start_year: first.map((amounts, index) => progressOf(amounts, index === periods)),
    end_year: second.map((amounts, index) => progressOf(amounts, index === periods)),
    compare: first.map((amounts, index) => changeOf(amounts, second[index], index === periods)),
  }
}
