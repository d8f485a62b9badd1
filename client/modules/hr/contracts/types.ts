/*
 * Offers the contract types as options, translated at each call to follow the current language.
 */
import { hrContractTypes } from '@contract/employees'
import { t } from '@/core/i18n'

export const hrContractTypeOptions = () =>
  hrContractTypes.map(value => ({ value, label: t(`hr.contract_type_${value}`) }))
