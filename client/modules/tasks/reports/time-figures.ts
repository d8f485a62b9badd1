/** The tasks that agree in being late and in running over time. */
interface TimeRow {
  is_overdue: number | string
  is_overtime: number | string
  total_tasks: number | string
  /** Seconds. */
  total_duration: number | string
  /** Minutes. */
  total_overtime: number | string
}

/** A task that was both late and over time counts in both. */
export const figuresOf = (rows: TimeRow[] = []) => {
  const sum = (field: keyof TimeRow, of = rows) => of.reduce((total, row) => total + Number(row[field]), 0)
  const flagged = (flag: 'is_overdue' | 'is_overtime') => rows.filter(row => Number(row[flag]) === 1)
  return {
    tasks: sum('total_tasks'),
    duration: sum('total_duration') / 60,
    overdue: sum('total_tasks', flagged('is_overdue')),
    overtime: sum('total_overtime'),
    overtimeTasks: sum('total_tasks', flagged('is_overtime')),
  }
}

export type TimeFigures = ReturnType<typeof figuresOf>
