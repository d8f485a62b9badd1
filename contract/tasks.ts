/** What decides the price of an hour for a project's tasks. */
export const billableMethods = [
  'project_based_rate',
  'task_based_rate',
  'team_member_based_rate',
  'not_billable',
] as const
export type BillableMethod = (typeof billableMethods)[number]

export const budgetKinds = ['total_billable_hours', 'total_billable_amount'] as const

/** How many tasks each page of a board's column has. */
export const tasksOfAPage = 10

export const newResourceColor = '#409EFF'

interface Due {
  deadline?: Date | string | null
  completed_at?: Date | string | null
}

/** Whether it was completed after its deadline, or is still open after it. */
export const isLate = ({ deadline, completed_at }: Due, now = new Date()) =>
  Boolean(deadline) && new Date(deadline!) < new Date(completed_at ?? now)

/** The estimated time as a percentage of the recorded time. Null if one of them is missing. */
export const performanceRatio = (estimated_time: number | null | undefined, seconds: number) =>
  estimated_time && estimated_time > 0 && seconds > 0 ? (estimated_time * 60 * 100) / seconds : 0
