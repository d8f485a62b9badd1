import type { Component } from 'vue'
import type { SettingEntry } from '@/core/stores/settings'

interface SettingOption {
  value: string | number
  /** A text or message key. */
  label: string
}

/** The entries of the edited group by key. */
export type Settings = Record<string, SettingEntry>

/** One setting of a tab. */
export interface SettingField {
  key: string
  /** Message key, like all texts here. */
  label: string
  tip?: string
  placeholder?: string
  badge?: string
  /** Begins a section of the tab. */
  heading?: string
  type?: 'text' | 'textarea' | 'number' | 'color' | 'switch' | 'select' | 'radio' | 'files'
  /** A control of one's own in place of `type`: it takes `modelValue`, `disabled` and whatever `attributes` say. */
  control?: Component
  attributes?: Record<string, unknown>
  options?: SettingOption[]
  /** The switch shows the opposite of what is stored. */
  inverted?: boolean
  /** Asks before this value is taken. */
  confirm?: { value: unknown; text: string }
  shown?: (settings: Settings) => boolean
  disabled?: (settings: Settings) => boolean
}
