import { choicesOf, contactFields, fieldsOfUnit, saleTypeText, unitFields, unitLabel } from '@contract/real-estates'
import type { AnyRecord } from '@/core/crud'
import { formatDate, formatMoney } from '@/core/format'
import { t } from '@/core/i18n'
import type { RealEstateItem } from './store'

/** Where exactly a unit lies, and what the seller gets, is no matter of its customers. Its project names its kind of parent. */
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

/** What customers are told of a unit: what its form shows, in words, and who offers it. A size or price of 0 was never entered. */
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
