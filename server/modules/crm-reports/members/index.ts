/*
 * Re-exports the member reports and gathers every value they export into one list.
 */
import * as activity from './activity'
import * as dailyOverview from './daily-overview'
import * as sales from './sales'

export * from './activity'
export * from './daily-overview'
export * from './sales'

export default [activity, dailyOverview, sales].flatMap(file => Object.values(file))
