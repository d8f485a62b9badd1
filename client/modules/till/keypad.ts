/*
 * Turns key presses into the text of a number. Each press makes a new Keypad from the old one, and
 * `keypadValue` reads the number from it. The text is kept within the allowed decimals at each
 * step, so a caller can show it as it is.
 */
import { valueCasts } from '@contract/values'

/** The text that the user has typed. As a number, 12.50 would become 12.5. */
export interface Keypad {
  typed: string
  /** Whether the next digit comes after the decimal point. */
  decimal: boolean
}

export type KeypadKey = `${number}` | '.' | 'sign' | 'back'

const tooLarge = 9_999_999_999_999_998

export const keypadValue = ({ typed }: Keypad) => Number(typed) || 0

/**
 * A value with a fraction can be continued although `decimal` is false: 12.5 and then 3 gives
 * 12.53, since the text already has its point.
 */
export const keypadOf = (value: number): Keypad => ({ typed: String(value || 0), decimal: false })

const read = (text: string, decimals: number) => {
  const value = Number(text)
  if (!Number.isFinite(value) || Math.abs(value) >= tooLarge) return '0'
  const behind = text.split('.')[1] ?? ''
  // Zeros after the point stay, since more digits may follow.
  if (!behind) return String(value)
  return behind.length <= decimals ? text : String(valueCasts.number(value, decimals))
}

const withDigit = (typed: string, digit: string, isDecimal: boolean, decimals: number) => {
  // The point key only sets `decimal`. The point itself is written with the first digit after it.
  const text = isDecimal && !typed.includes('.') ? `${typed}.${digit}` : typed + digit
  const isLastPlace = (text.split('.')[1] ?? '').length >= decimals
  // A zero at the last place is dropped, so that place stays free for another digit.
  return digit === '0' && text.includes('.') && isLastPlace ? typed : read(text, decimals)
}

export const pressKey = ({ typed, decimal }: Keypad, key: KeypadKey, decimals: number): Keypad => {
  if (key === '.') return decimal ? keypadOf(0) : { typed, decimal: true }
  // A point left at the end goes too, so 12.5 becomes 12. A lone minus is no number and becomes 0.
  if (key === 'back') return { typed: read(typed.slice(0, -1).replace(/\.$/, ''), decimals), decimal }
  if (key !== 'sign') return { typed: withDigit(typed, key, decimal, decimals), decimal }
  if (typed.startsWith('-')) return { typed: typed.slice(1), decimal }
  return { typed: Number(typed) ? `-${typed}` : typed, decimal }
}
