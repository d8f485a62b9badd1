import { contractTypes } from '@contract/contracts'
import { plainLetters } from '@contract/letters'
import type { AnyRecord } from '../crud'
import { t } from '../i18n'

/** All types, or only those in a text, separated by commas. */
export const contractTypeOptions = (types?: string) => {
  const named = types?.split(',').map(type => type.trim())
  return contractTypes
    .filter(type => !named || named.includes(type))
    .map(value => ({ label: t(`crm.contract_type_${value}`), value }))
}

interface ContractField {
  name: { en: string; ar: string }
  contract_type: string | null
}

/** Whether a field of contracts matches the filters of its list. */
export const isFieldWanted = ({ name, contract_type }: ContractField, filters: AnyRecord) => {
  const typed = plainLetters(filters.name?.trim() ?? '')
  return (
    [name.en, name.ar].some(text => plainLetters(text).includes(typed)) &&
    (!filters.contract_type || contract_type === filters.contract_type)
  )
}

export const contractExportColumns = ['member', 'client', 'type', 'items'] as const
