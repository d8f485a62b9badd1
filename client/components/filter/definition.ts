import type { DatePicker } from '@/components/date/values'
import type { PresetGroup } from '@/components/date/presets'
import type { UtcOption } from '@/components/date/values'
import type { AnyRecord } from '@/core/crud'

export type FilterType = 'input' | 'select' | 'date' | 'phone_number' | 'checkbox' | 'slider'

/** The values of the filters, by their names. */
export type Payout = AnyRecord

/** Longer lists can be searched by typing. */
export const mostInSight = 10

export interface FilterSelectOptions {
  /** Finds records for a typed text. Resolves undefined if there was no answer. */
  search?: (text: string) => Promise<AnyRecord[] | undefined>
  /** Finds the records with these ids, whose names a filter shows that already has a value. */
  named?: (ids: unknown[]) => Promise<AnyRecord[] | undefined>
  /** Called with the chosen option, or with a list of them. */
  selected?: (chosen: any) => void
  tree?: boolean
  childrenKey?: string
  labelKey?: string
  valueKey?: string
  multiple?: boolean
  /** Only `search` filters the options; the control does not. */
  remote?: boolean
  filterable?: boolean
  clearable?: boolean
  /** New texts can be typed as values. */
  tag?: boolean
}

export interface FilterDateOptions {
  range?: boolean
  enableTimePicker?: boolean
  picker?: DatePicker
  monthPicker?: boolean
  presets?: PresetGroup[]
  noPresets?: boolean
  autoRange?: number
  utc?: UtcOption
  format?: string
  formatter?: (value: any) => string
  flow?: string[]
  /** Ends with the current year. Past years are included, because their books are read after they have ended. */
  year_range?: boolean
}

export interface FilterOptions {
  label?: string
  placeholder?: string
  icon?: string
  /** The icon font, if it is not the line icons. */
  iconGroup?: string
  /** The filter is neither shown nor sent. */
  hidden?: boolean
  disabled?: boolean
  clearable?: boolean
  /** The type of the input, such as "number". */
  type?: string
  /** The path in the cache where the options are kept. */
  cacheKey?: string
  /** Fixed options. */
  selectable?: { label: string; value: unknown }[]
  select?: FilterSelectOptions
  date?: FilterDateOptions
  slider?: { min?: number; max?: number; strict?: boolean; editable?: boolean }
  checkbox?: { switch?: boolean; label?: string | [on: string, off: string] }
}

export interface SmartFilterDefinition {
  name: string
  type: FilterType
  default?: unknown
  /** Nothing is loaded until this filter has a value. */
  required?: boolean
  /** Called after each change of the value. It can change other values. */
  onUpdate?: (payout: Payout) => void
  options?: FilterOptions
}
