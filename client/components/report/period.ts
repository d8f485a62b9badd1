import type { FilterDateOptions, SmartFilterDefinition } from '@/components/filter/definition'
import type { AnyRecord } from '@/core/crud'
import { formatDate, rangeText } from '@/core/format'
import { locale, t } from '@/core/i18n'
import { useBranchStore } from '@/core/stores/branch'

const monthText = ({ year, month }: { year: number; month: number }) => `${year}/${String(month + 1).padStart(2, '0')}`

/** One end of a period, in the form in which the filter's picker shows it. */
const borderText = (border: any, { picker, monthPicker }: FilterDateOptions): string => {
  if (typeof border === 'number') return String(border)
  if (border && typeof border === 'object' && 'month' in border) return monthText(border)
  return picker === 'month' || monthPicker ? formatDate(border).slice(0, 7) : formatDate(border)
}

const periodText = (chosen: unknown, date: FilterDateOptions) => {
  const [first, last = first] = [chosen].flat().map(border => borderText(border, date))
  if (first && last) return first === last ? first : rangeText(first, last)
  return first ? `${t('shared.from')} ${first}` : `${t('shared.to')} ${last}`
}

const isChosen = (value: unknown) =>
  [value].flat().some(border => border !== undefined && border !== null && border !== '')

/**
 * The text for the period of a report: the dates that were used for the answer. If there are none, the placeholder of
 * the first date filter, which says what an empty filter means.
 */
export const periodOf = (filters: SmartFilterDefinition[], answered: AnyRecord) => {
  const dates = filters.filter(({ type, options }) => type === 'date' && !options?.hidden)
  const chosen = dates.filter(({ name }) => isChosen(answered[name]))
  const [first] = dates
  if (!chosen.length)
    return first && `${t(first.options?.label)}: ${t(first.options?.placeholder ?? 'shared.all_time')}`
  return chosen
    .map(({ name, options }) => `${t(options?.label)}: ${periodText(answered[name], options?.date ?? {})}`)
    .join(' · ')
}

/** The branch of the answer. An empty filter means the working branch. */
export const branchOf = (filters: SmartFilterDefinition[], { branch_id }: AnyRecord) => {
  const { label, placeholder } = filters.find(({ name }) => name === 'branch_id')?.options ?? {}
  const known = [{ id: 'all', name: t('shared.all_branches') }, ...useBranchStore().known]
  const name = branch_id ? known.find(({ id }) => String(id) === String(branch_id))?.name : placeholder
  return name && `${t(label)}: ${name}`
}

/** The country of the answer, if it counts only one. */
export const countryOf = (filters: SmartFilterDefinition[], { country_code: code }: AnyRecord) => {
  const label = filters.find(({ name }) => name === 'country_code')?.options?.label
  if (!label || !code) return
  const isKnown = /^[A-Z]{2}$/.test(code)
  const name = isKnown ? new Intl.DisplayNames(locale.value, { type: 'region' }).of(code) : t('shared.no_country')
  return `${t(label)}: ${name}`
}
