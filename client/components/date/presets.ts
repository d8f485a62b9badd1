/*
 * Keeps a table of named date ranges and the groups in which they are offered. `datePresets` picks
 * the entries that share a group with the wanted ones, in the order of the table, and passes on
 * functions instead of finished dates.
 */
import dayjs, { type Dayjs } from 'dayjs'

export type PresetGroup = 'default' | 'monthly' | 'quarterly' | 'yearly'

export interface DatePreset {
  name: string
  /** Message key. */
  label: string
  /** Worked out when the picker opens, because a page may stay open overnight. */
  range: () => [start: Date, end: Date]
}

type Unit = 'week' | 'month' | 'year'

const whole = (unit: Unit, ago = 0) => {
  // Going back comes before rounding. From 31 March, one month back is the last day of February,
  // so the range is still the whole of February.
  const day = dayjs().subtract(ago, unit)
  return [day.startOf(unit), day.endOf(unit)]
}
const quarter = (number: number) => {
  const start = dayjs()
    .startOf('year')
    .add((number - 1) * 3, 'month')
  // Quarter 2 starts 3 months after 1 January, on 1 April. Two months later is 1 June, whose month
  // ends on 30 June.
  return [start, start.add(2, 'month').endOf('month')]
}

const presets: [name: string, range: () => Dayjs[], groups: PresetGroup[]][] = [
  ['today', () => [dayjs(), dayjs()], ['default']],
  ['this_week', () => whole('week'), ['default']],
  ['last_week', () => whole('week', 1), ['default']],
  ['this_month', () => whole('month'), ['default', 'monthly']],
  ['last_month', () => whole('month', 1), ['default', 'monthly']],
  ...[1, 2, 3, 4].map(
    number => [`q${number}`, () => quarter(number), ['quarterly']] as [string, () => Dayjs[], PresetGroup[]],
  ),
  ['this_year', () => whole('year'), ['default', 'yearly']],
  ['last_year', () => whole('year', 1), ['default', 'yearly']],
]

/** The ranges that date pickers offer, counted from today. */
export const datePresets = (wanted: PresetGroup[] = ['default']): DatePreset[] =>
  presets
    .filter(([, , groups]) => groups.some(group => wanted.includes(group)))
    .map(([name, range]) => ({
      name,
      label: `shared.${name.replace(/^q/, 'year_q')}`,
      range: () => range().map(day => day.toDate()) as [Date, Date],
    }))
