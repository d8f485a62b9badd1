import { callResultLabel, callResults } from '@contract/crm'
import arabic from '../../../../client/locales/ar/crm.json'
import english from '../../../../client/locales/en/crm.json'
import type { Words } from '../../../core/texts'

/** The names of results in spreadsheets. Results with a shared text use that text. */
export const resultWords = Object.fromEntries(
  callResults.flatMap((result): [string, Words][] => {
    const [namespace, key] = callResultLabel(result).split('.') as [string, keyof typeof english]
    return namespace === 'crm' ? [[result, [english[key], arabic[key]]]] : []
  }),
)
