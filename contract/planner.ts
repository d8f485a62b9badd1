import { roundMoney } from './money'
import { exactSum, numberOrZero } from './values'

const planSides = ['planned', 'actual'] as const
export const plannedMoves = ['orders', 'purchases', 'sales'] as const

export type PlanSide = (typeof planSides)[number]
/** The quantities that people enter for a month. */
export type PlannedQuantity = `${(typeof plannedMoves)[number]}_${PlanSide}_amount`
export type PlanRow = (typeof plannedMoves)[number] | 'inventory'

/** The rates of a month, each with the quantities that it converts into money. */
const planRates = {
  purchase_cost: ['orders'],
  landed_cost: ['purchases', 'inventory'],
  price: ['sales'],
} as const satisfies Record<string, readonly PlanRow[]>

export type PlanRate = keyof typeof planRates
export const planRateNames = Object.keys(planRates) as PlanRate[]
export const rateOf = (row: PlanRow) =>
  planRateNames.find(rate => (planRates[rate] as readonly string[]).includes(row))!

export const plannedQuantities = plannedMoves.flatMap(move =>
  planSides.map(side => `${move}_${side}_amount` as PlannedQuantity),
)

type EnteredMonth = Partial<Record<PlannedQuantity, number>>
type PlannedMonth = Record<`${PlanRow}_${PlanSide}_amount`, number>

export interface Opening {
  start_year: number
  opening_planned_amount: number
  opening_actual_amount: number
}

/** "2025-1" means January 2025. */
export const monthKey = (year: number, month: number) => `${year}-${month}`

/**
 * All months from January of the first year to the end of a year, with the stock at the end of each. Months without
 * entries keep the stock of the month before. The stock is never below 0.
 */
export const plannedMonths = (opening: Opening, entered: Record<string, EnteredMonth>, until: number) => {
  const months: Record<string, PlannedMonth> = {}
  const stock = { planned: 0, actual: 0 }
  for (let year = Math.min(opening.start_year, until); year <= until; year++)
    for (let month = 1; month <= 12; month++) {
      const key = monthKey(year, month)
      const quantities = plannedQuantities.map(name => [name, numberOrZero(entered[key]?.[name])])
      const known = Object.fromEntries(quantities) as Record<PlannedQuantity, number>
      for (const side of planSides) {
        if (year === opening.start_year && month === 1) stock[side] = opening[`opening_${side}_amount`]
        const left = stock[side] + known[`purchases_${side}_amount`] - known[`sales_${side}_amount`]
        stock[side] = Math.max(0, Math.round(left * 1000) / 1000)
      }
      months[key] = { ...known, inventory_planned_amount: stock.planned, inventory_actual_amount: stock.actual }
    }
  return months
}

/** A planned item with everything that is needed to work out its figures. */
interface PlannedFigures extends Opening, Record<PlanRate, number> {
  rates: Record<string, Partial<Record<PlanRate, number | null>>>
  amounts: Record<string, PlannedMonth>
}

/** If a month has no rate of its own, the item's rate applies. */
export const monthlyRate = (item: PlannedFigures, key: string, rate: PlanRate) =>
  numberOrZero(item.rates[key]?.[rate] ?? item[rate])

/** The quantity of a month, or its value at the month's rate. */
export const planFigure = (item: PlannedFigures, key: string, row: PlanRow, side: PlanSide, asMoney = false) => {
  const quantity = numberOrZero(item.amounts[key]?.[`${row}_${side}_amount`])
  return asMoney ? roundMoney(quantity * monthlyRate(item, key, rateOf(row))) : quantity
}

/** The year's total of orders, purchases or sales. For the stock, the value at the end of December. */
export const planTotal = (item: PlannedFigures, year: number, row: PlanRow, side: PlanSide, asMoney = false) =>
  row === 'inventory'
    ? planFigure(item, monthKey(year, 12), row, side, asMoney)
    : exactSum(
        Array.from({ length: 12 }, (_, index) => planFigure(item, monthKey(year, index + 1), row, side, asMoney)),
      )

export const achievement = (planned: number, actual: number) =>
  planned ? Math.round((actual * 10_000) / planned) / 100 : 0
