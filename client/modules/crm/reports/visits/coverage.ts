/*
 * Works out how many planned visits were made and defines columns whose keys match the fields of
 * that result.
 */
import { exactSum, percentOf, sumOf } from '@contract/values'
import { sharedColumn } from '@/components/list/columns'

/** Works out the coverage from rows that each count the visits with one status. */
export const coverageOf = <Row extends { total_visits: number }>(rows: Row[], wasMade: keyof Row) => {
  const planned = sumOf(rows, 'total_visits')
  // `Number` makes the text "0" count as not made, though it is truthy. With 5 visits made and 3
  // not, the coverage is 62.5.
  const visited = exactSum(rows.map(row => (Number(row[wasMade]) ? row.total_visits : 0)))
  return { planned, visited, coverage: percentOf(visited, planned) }
}

export const plannedColumn = sharedColumn({ key: 'planned', title: 'crm.planned', kind: 'number', sum: true })
export const visitedColumn = sharedColumn({ key: 'visited', title: 'crm.visited', kind: 'number', sum: true })

/**
 * Has no `sum`, since percentages of different rows do not add up.
 */
export const coverageColumn = sharedColumn({ key: 'coverage', title: 'crm.coverage', kind: 'progress' })
