/*
 * Finds the English and Arabic words behind a message key, and builds the names of the project
 * sheet's columns from them.
 */
import { projectSheetColumns } from '@contract/projects'
import arabic from '../../../client/locales/ar/crm.json'
import english from '../../../client/locales/en/crm.json'
import { fieldLabel, type Words } from '../../core/texts'

/** The text that the screens use, so that spreadsheets use the same words. */
export const wordsOf = (messageKey: string): Words => {
  // Anything after a second dot is dropped, so a key must not contain one itself.
  const [namespace, key] = messageKey.split('.') as [string, keyof typeof english]
  return namespace === 'crm' ? [english[key], arabic[key]] : [fieldLabel('en', key), fieldLabel('ar', key)]
}

export const fieldNames = Object.fromEntries(
  Object.entries(projectSheetColumns)
    .filter(([, key]) => key.startsWith('crm.'))
    .map(([column, key]) => [column, wordsOf(key)]),
)
