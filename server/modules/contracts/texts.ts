/*
 * Gives the English and Arabic wording of contract types and of a field name; the key type turns a
 * contract type without wording into a compile error.
 */
import type { ContractType } from '@contract/contracts'
import type { Words } from '../../core/texts'

export const typeNames: Record<ContractType, Words> = {
  financing: ['Financing', 'تمويل'],
  marketing: ['Marketing', 'تسويق'],
  real_estate_down_payment: ['Real Estate Down Payment', 'مقدم حجز عقار'],
  general: ['General', 'عام'],
}

export const fieldNames: Record<string, Words> = { contract_type: ['Contract Type', 'نوع العقد'] }
