import { t } from '../i18n'

const contractTypes = ['financing', 'marketing', 'real_estate_down_payment', 'general']

/** All types, or those that a text names, separated by commas. */
export const contractTypeOptions = (types?: string) => {
  const named = types?.split(',').map(type => type.trim())
  return contractTypes
    .filter(type => !named || named.includes(type))
    .map(value => ({ label: t(`crm.contract_type_${value}`), value }))
}

export const contractExportKey = 'crm_contracts_export_advanced_flags'
export const contractExportColumns = { member: true, client: true, type: true, items: true }
