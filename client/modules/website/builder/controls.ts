export interface Option {
  label: string
  value: string
}
export interface OptionGroup {
  type: 'group'
  key: string
  label: string
  children: Option[]
}

/** Reads and writes the element itself: no control keeps a value of its own. */
interface Bound<Read, Written = Read> {
  label: string
  get: (element: HTMLElement) => Read
  set: (element: HTMLElement, value: Written) => unknown
  /** Which elements have it; all by default. */
  shown?: (element: HTMLElement) => unknown
}

interface TextControl extends Bound<string> {
  kind: 'text'
  /** Written with every key, not only when the field is left. */
  live?: boolean
  /** A file can be chosen, whose address is then written. */
  file?: boolean
}
interface SelectControl extends Bound<string> {
  kind: 'select'
  options: (Option | OptionGroup)[]
}
interface CheckControl extends Bound<boolean> {
  kind: 'check'
}
interface ButtonsControl extends Bound<string> {
  kind: 'buttons'
  /** Each with the name of its line icon. */
  options: (Option & { icon: string })[]
}
export interface NumberControl extends Bound<number | undefined> {
  kind: 'number'
  /** A slider stands beside the field. */
  slider?: { min: number; max: number; step: number }
  /** The field takes nothing beyond these. */
  min?: number
  max?: number
  /** In what it is counted. */
  unit?: string
  /** Takes the value away. */
  reset?: (element: HTMLElement) => unknown
}
interface ColorControl extends Bound<string> {
  kind: 'color'
}
interface UnitControl extends Bound<{ number?: number; unit: string }, string> {
  kind: 'unit'
}
interface ActionControl {
  kind: 'action'
  label: string
  run: (element: HTMLElement) => unknown
  shown?: (element: HTMLElement) => unknown
}

export type Control =
  | TextControl
  | SelectControl
  | CheckControl
  | ButtonsControl
  | NumberControl
  | ColorControl
  | UnitControl
  | ActionControl

/** The controls for elements of one kind. */
export interface ControlGroup {
  title: string | ((element: HTMLElement) => string)
  shown?: (element: HTMLElement) => unknown
  controls: Control[]
}
