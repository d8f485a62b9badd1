import type { Component } from 'vue'
import type { SettingEntry } from '@/core/stores/settings'

interface SettingOption {
  value: string | number
  /** A text or message key. */
  label: string
}

/** The settings of one group, by their keys. */
export type Settings = Record<string, SettingEntry>

/** One setting of a tab. */
export interface SettingField {
  key: string
  /** A message key, like all texts here. */
  label: string
  tip?: string
  placeholder?: string
  badge?: string
  /** The heading of a new section, which begins with this field. */
  heading?: string
  type?: 'text' | 'textarea' | 'number' | 'color' | 'switch' | 'select' | 'radio' | 'files'
  /** A component that is used instead of `type`. It gets `modelValue`, `disabled` and the `attributes`. */
  control?: Component
  attributes?: Record<string, unknown>
  options?: SettingOption[]
  /** The switch shows the opposite of what is stored. */
  inverted?: boolean
  /** The question that the user is asked before he sets this value. */
  confirm?: { value: unknown; text: string }
  shown?: (settings: Settings) => boolean
  disabled?: (settings: Settings) => boolean
}
