import { callResultLabel, callResults } from '@contract/crm'

/** The rows of a grid with one row for each result: all results, or those that are chosen in the filter. */
export const resultRows = (chosen?: string[] | null) => {
  const kept = callResults.filter(result => !chosen?.length || chosen.includes(result))
  const rows = { key: 'result' as const, fixed: kept.map(key => ({ key, title: callResultLabel(key) })) }
  return { title: 'crm.result', totalsTitle: 'crm.result_totals', rows }
}
