import { choiceName } from '@contract/contracts'
import { valueKey } from '@/components/custom-fields/definition'
import { formatDate, formatMoney } from '@/core/format'
import { inEachLanguage } from '@/core/i18n'
import type { CrmContract, CrmContractField } from './store'

/** A value of the company's own fields in readable form. */
export const ownValueText = ({ custom }: CrmContract, field: CrmContractField) => {
  const kept = custom[valueKey(field)]
  if (kept === undefined || kept === null) return ''
  // The day that was chosen, whatever the user's time zone is.
  return field.type === 'date' ? formatDate(String(kept).slice(0, 10)) : String(choiceName(field, kept))
}

/** The contract's values as words, for the tags of a template. */
export const printedContract = (contract: CrmContract, fields: CrmContractField[]) => ({
  ...contract,
  type: inEachLanguage(`crm.contract_type_${contract.type}`),
  items: contract.items.map(item => ({ ...item, price: formatMoney(item.price), cost: formatMoney(item.cost) })),
  real_estate_items: contract.real_estate_items.map(unit => ({ ...unit, price: formatMoney(unit.price) })),
  custom: {
    ...contract.custom,
    ...Object.fromEntries(fields.map(field => [valueKey(field), ownValueText(contract, field)])),
  },
})
