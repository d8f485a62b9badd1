import { plannedMoves, type PlanRow, type PlanSide } from '@contract/planner'

export const planRows: PlanRow[] = [...plannedMoves, 'inventory']

export const categoryViews = ['all', 'compared', 'planned', 'actual'] as const
export type CategoryView = (typeof categoryViews)[number]

/** The figures that a view shows side by side for each month. */
export const sidesOf = (view: CategoryView): PlanSide[] =>
  view === 'planned' || view === 'actual' ? [view] : ['planned', 'actual']
