import { plannedMoves, type PlanRow, type PlanSide } from '@contract/planner'

export const planRows: PlanRow[] = [...plannedMoves, 'inventory']

export const categoryViews = ['all', 'compared', 'planned', 'actual'] as const
export type CategoryView = (typeof categoryViews)[number]

/** What a view shows of each month, side by side. */
export const sidesOf = (view: CategoryView): PlanSide[] =>
  view === 'planned' || view === 'actual' ? [view] : ['planned', 'actual']
