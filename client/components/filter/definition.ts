import type { DatePicker } from '@/components/date/AppDatepicker.vue'
import type { PresetGroup } from '@/components/date/presets'
import type { UtcOption } from '@/components/date/values'
import type { AnyRecord } from '@/core/crud'

export type FilterType = 'input' | 'select' | 'date' | 'phone_number' | 'checkbox' | 'slider'

/** Filter name to value. */
export type Payout = AnyRecord

/** A list that is longer can be searched by typing. */
export const mostInSight = 10

export interface FilterSelectOptions {
  /** Records for a typed text; nothing when there was no answer. */
  search?: (text: string) => Promise<AnyRecord[] | undefined>
  /** Told the chosen option record, or the list of them. */
  selected?: (chosen: any) => void
  tree?: boolean
  childrenKey?: string
  labelKey?: string
  valueKey?: string
  multiple?: boolean
  /** The options come from `search` alone; the control does not filter them. */
  remote?: boolean
  filterable?: boolean
  clearable?: boolean
  /** Typed texts may become values. */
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
  /** Ends with the current year; the past ones are on offer, since their books are read after they have ended. */
  year_range?: boolean
}

export interface FilterOptions {
  label?: string
  placeholder?: string
  icon?: string
  /** The icon's own set, in place of the line icons. */
  iconGroup?: string
  /** Neither drawn nor sent. */
  hidden?: boolean
  disabled?: boolean
  clearable?: boolean
  /** An input's own type, as "number". */
  type?: string
  /** Where the option cache keeps the options of this filter. */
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
  /** Nothing is applied until this filter has a value. */
  required?: boolean
  /** Runs after each change of the value; may change other entries. */
  onUpdate?: (payout: Payout) => void
  options?: FilterOptions
}
