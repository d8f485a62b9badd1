import { callResultLabel, callResults } from '@contract/crm'

/** For a grid with the results down its side: all of them, or those that the filter has kept. */
export const resultRows = (chosen?: string[] | null) => {
  const kept = callResults.filter(result => !chosen?.length || chosen.includes(result))
  const rows = { key: 'result' as const, fixed: kept.map(key => ({ key, title: callResultLabel(key) })) }
  return { title: 'crm.result', totalsTitle: 'crm.result_totals', rows }
}
