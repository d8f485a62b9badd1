import { sumOf } from './values'

/** The steps of an order, in their order. */
export const prodOrderStatuses = ['scheduled', 'pending', 'running', 'completed', 'in_quality', 'approved'] as const

/** "no_mat_stock" stands beside the steps: materials were short when the order was run. */
export const allProdOrderStatuses = [...prodOrderStatuses, 'no_mat_stock'] as const

export type ProdOrderStatus = (typeof allProdOrderStatuses)[number]

/** They wait to be run: nothing has moved for them yet. */
export const waitingStatuses = ['scheduled', 'pending', 'no_mat_stock'] as const satisfies ProdOrderStatus[]

export const isWaiting = (status: ProdOrderStatus) => waitingStatuses.some(waiting => waiting === status)

/** From here on an order's receipt and its quality are settled. */
export const isReviewed = (status: ProdOrderStatus) => status === 'in_quality' || status === 'approved'

/** Of those orders the forecast of materials can be asked for. */
export const forecastStatuses = prodOrderStatuses.slice(0, 3)

export const mostQualityFiles = 3
export const longestTitle = 56

/** What a line of a bill costs: so much of a material or an overhead, each unit at its present cost. */
export const pricedLine = (quantity: number | null | undefined, cost: number | null | undefined) => ({
  cost: cost ?? 0,
  total_cost: (cost ?? 0) * (quantity ?? 0),
})

/** What one unit of a good costs by its bill. */
export const billCost = (...lines: { total_cost?: number }[][]) => sumOf(lines.flat(), 'total_cost')

/** By how many percent something stays behind what was expected; below zero it went beyond. */
export const divergence = (expected: number, actual: number) =>
  expected ? 100 - (actual / expected) * 100 : actual ? -Infinity : 0
