import { sumOf } from './values'

/** The steps of an order, one after the other. */
export const prodOrderStatuses = ['scheduled', 'pending', 'running', 'completed', 'in_quality', 'approved'] as const

/** "no_mat_stock" is an additional status: there was not enough material when the order was started. */
export const allProdOrderStatuses = [...prodOrderStatuses, 'no_mat_stock'] as const

export type ProdOrderStatus = (typeof allProdOrderStatuses)[number]

/** Orders that have not been started yet, so no goods have moved for them. */
export const waitingStatuses = ['scheduled', 'pending', 'no_mat_stock'] as const satisfies ProdOrderStatus[]

export const isWaiting = (status: ProdOrderStatus) => waitingStatuses.some(waiting => waiting === status)

/** From this step on, an order's receipt and its quality can no longer change. */
export const isReviewed = (status: ProdOrderStatus) => status === 'in_quality' || status === 'approved'

/** The statuses of orders for which the forecast of materials can be requested. */
export const forecastStatuses = prodOrderStatuses.slice(0, 3)

export const mostQualityFiles = 3
export const longestTitle = 56

/** The cost of a line in a bill: the quantity of a material or overhead times its present cost. */
export const pricedLine = (quantity: number | null | undefined, cost: number | null | undefined) => ({
  cost: cost ?? 0,
  total_cost: (cost ?? 0) * (quantity ?? 0),
})

/** The cost of one unit of a good according to its bill. */
export const billCost = (...lines: { total_cost?: number }[][]) => sumOf(lines.flat(), 'total_cost')

/** How many percent a value is lower than expected. Below zero, it is higher. */
export const divergence = (expected: number, actual: number) =>
  expected ? 100 - (actual / expected) * 100 : actual ? -Infinity : 0
