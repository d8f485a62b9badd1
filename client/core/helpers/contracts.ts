import { contractTypes } from '@contract/contracts'
import { t } from '../i18n'

/** All types, or only those in a text, separated by commas. */
export const contractTypeOptions = (types?: string) => {
  const named = types?.split(',').map(type => type.trim())
  return contractTypes
    .filter(type => !named || named.includes(type))
    .map(value => ({ label: t(`crm.contract_type_${value}`), value }))
}

export const contractExportColumns = ['member', 'client', 'type', 'items']
