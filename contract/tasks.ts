/** What an hour on a project's tasks costs. */
export const billableMethods = [
  'project_based_rate',
  'task_based_rate',
  'team_member_based_rate',
  'not_billable',
] as const
export type BillableMethod = (typeof billableMethods)[number]

export const budgetKinds = ['total_billable_hours', 'total_billable_amount'] as const
export type BudgetKind = (typeof budgetKinds)[number]

/** A column of the board loads its tasks in pages of so many. */
export const tasksOfAPage = 10

export const newResourceColor = '#409EFF'

interface Due {
  deadline?: Date | string | null
  completed_at?: Date | string | null
}

/** Completed after its deadline, or still open after it. */
export const isLate = ({ deadline, completed_at }: Due, now = new Date()) =>
  Boolean(deadline) && new Date(deadline!) < new Date(completed_at ?? now)

/** The estimated minutes in percent of the seconds recorded; without either there is nothing to compare. */
export const performanceRatio = (estimated_time: number | null | undefined, seconds: number) =>
  estimated_time && estimated_time > 0 && seconds > 0 ? (estimated_time * 60 * 100) / seconds : 0
