import { callResultLabel, callResults } from '@contract/crm'
import arabic from '../../../../client/locales/ar/crm.json'
import english from '../../../../client/locales/en/crm.json'
import type { Words } from '../../../core/texts'

/** What spreadsheets call the results. Those that have a shared text are named by that. */
export const resultWords = Object.fromEntries(
  callResults.flatMap((result): [string, Words][] => {
    const [namespace, key] = callResultLabel(result).split('.') as [string, keyof typeof english]
    return namespace === 'crm' ? [[result, [english[key], arabic[key]]]] : []
  }),
)
