import { choicesOf, contactFields, fieldsOfUnit, saleTypeText, unitFields, unitLabel } from '@contract/real-estates'
import type { AnyRecord } from '@/core/crud'
import { formatDate, formatMoney } from '@/core/format'
import { t } from '@/core/i18n'
import type { RealEstateItem } from './store'

/**
 * Customers are not told the exact place of a unit, nor the seller's commission. The kind of owner is clear from the
 * project.
 */
const kept = [
  ...contactFields,
  'parent_type',
  'commission',
  'location',
  'area_name',
  'area_number',
  'piece_number',
] as string[]

export const unitMessageLabels = Object.fromEntries(
  unitFields.map(({ key }) => [key === 'project_id' ? 'project' : key, unitLabel(key)]),
)

/**
 * The message to customers about a unit: the fields of its form as text, and who offers it. Sizes and prices of 0 are
 * left out, since nobody has entered them.
 */
export const unitMessage = (unit: RealEstateItem): AnyRecord => {
  const values = unit as AnyRecord
  const entries = fieldsOfUnit(unit)
    .filter(({ key }) => !kept.includes(key))
    .map(({ key, kind, unit: measure }): [string, unknown] => {
      const value = values[key]
      if (key === 'project_id') return ['project', unit.project?.name]
      if (key === 'is_rent') return [key, t(saleTypeText(value))]
      if (value === null || value === undefined || value === '') return [key, null]
      if (kind === 'day' || kind === 'moment') return [key, formatDate(value)]
      if (kind === 'money') return [key, Number(value) ? formatMoney(value) : null]
      if (kind === 'number') return [key, Number(value) ? [value, measure].filter(Boolean).join(' ') : null]
      return [key, choicesOf(key) ? t(choicesOf(key)!.textOf(value)) : value]
    })
  return Object.fromEntries([...entries, ['creator', unit.creator?.user?.name]])
}
