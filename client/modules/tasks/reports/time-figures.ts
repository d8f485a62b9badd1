/** Totals of the tasks that have the same `is_overdue` and `is_overtime`. */
interface TimeRow {
  is_overdue: number | string
  is_overtime: number | string
  total_tasks: number | string
  /** In seconds. */
  total_duration: number | string
  /** In minutes. */
  total_overtime: number | string
}

/** A task that is both overdue and over time is counted in both. */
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
