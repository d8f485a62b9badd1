export interface Option {
  label: string
  value: string
}
interface OptionGroup {
  type: 'group'
  key: string
  label: string
  children: Option[]
}

/** A control with a value. It reads and writes the element itself and stores nothing. */
interface Bound<Read, Written = Read> {
  label: string
  get: (element: HTMLElement) => Read
  set: (element: HTMLElement, value: Written) => unknown
  /** Whether an element has this control. By default all elements have it. */
  shown?: (element: HTMLElement) => unknown
}

interface TextControl extends Bound<string> {
  kind: 'text'
  /** Changes the element with every key, not only when the user leaves the field. */
  live?: boolean
  /** The user can also choose a file, whose address becomes the value. */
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
  /** Each option has the name of a line icon. */
  options: (Option & { icon: string })[]
}
export interface NumberControl extends Bound<number | undefined> {
  kind: 'number'
  /** Shows a slider beside the field. */
  slider?: { min: number; max: number; step: number }
  /** The field accepts no smaller and no larger numbers. */
  min?: number
  max?: number
  /** The unit of the number. */
  unit?: string
  /** Removes the value. */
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

/** A group of controls for one kind of element. */
export interface ControlGroup {
  title: string | ((element: HTMLElement) => string)
  shown?: (element: HTMLElement) => unknown
  controls: Control[]
}
