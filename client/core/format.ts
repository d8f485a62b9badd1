import { decimalsOf } from '@contract/money'
import { isNumeric, valueCasts, type NumberSigns } from '@contract/values'
import dayjs, { type ConfigType } from 'dayjs'
import { isolated, locale, t } from './i18n'
import { useSettingsStore } from './stores/settings'

type Text = string | (() => string)

interface NumberOptions {
  /** The text that replaces a zero. */
  zeroRender?: Text
  /** How many decimals to round to. */
  fixed?: number
  money?: boolean
  /** False leaves out the currency of an amount. */
  currency?: boolean
  currency_text?: string
}

const currentCurrency = (): string => useSettingsStore().currency

export const currencyPrecision = (currency: string = currentCurrency()) => decimalsOf(currency)

export const stepPrecision = (currency?: string) => 1 / 10 ** currencyPrecision(currency)

const textOf = (text: Text) => (typeof text === 'function' ? text() : text)

/** The user's own number format, not that of the interface language. Digits are the same as in dates and codes. */
export const numberFormat = (options: Intl.NumberFormatOptions = {}) => {
  const format = new Intl.NumberFormat(undefined, { numberingSystem: 'latn', ...options })
  // Arabic formats put an invisible direction mark before a minus sign.
  return (value: number) => format.format(value).replace(/[\u200e\u200f\u061c]/g, '')
}
const browserNumbers = numberFormat()

const parts = new Intl.NumberFormat(undefined, { numberingSystem: 'latn' }).formatToParts(12345.6)
const signOf = (type: string) => parts.find(part => part.type === type)?.value
/** The signs with which the user sees numbers, and so types them. */
export const numberSigns: NumberSigns = { group: signOf('group') ?? ',', decimal: signOf('decimal') ?? '.' }

/** A number with thousands separators, which is also correct within Arabic words. */
export const formatCount = (value: number, unit = '') => isolated(browserNumbers(value) + unit)

export const formatNumber = (value: unknown, options: NumberOptions = {}): number | string => {
  if (!isNumeric(value)) return ''
  let number = Number(value)
  if (options.zeroRender !== undefined && number === 0) return textOf(options.zeroRender)
  if (options.fixed) number = valueCasts.number(number, options.fixed)
  // Adding 0 turns a negative zero, such as a rounded -0.001, into a normal one.
  number += 0
  if (!options.money) return number

  const currency = options.currency === false ? '' : (options.currency_text ?? currentCurrency())
  return isolated([browserNumbers(number), currency].filter(Boolean).join(' '))
}

export const formatMoney = (value: unknown, currency?: string, options: NumberOptions = {}): string => {
  if (!value) return options.zeroRender === undefined ? '0' : textOf(options.zeroRender)
  const precise = currency && currency.length > 1 ? currency : undefined
  return String(
    formatNumber(value, {
      fixed: options.fixed ?? currencyPrecision(precise),
      money: true,
      currency: options.currency ?? true,
      currency_text: currency,
    }),
  )
}

/** The decimal text of a number, never in the form "1e-7". */
const decimalText = (value: number | string) =>
  typeof value === 'number' && /e/.test(String(value))
    ? value.toLocaleString('en', { useGrouping: false, maximumFractionDigits: 20 })
    : String(value)

/** Cuts off further decimals without rounding. */
export const truncateDecimals = (value: number | string, decimals = 2) => {
  const [cut] = decimalText(value).match(new RegExp(`^-?\\d+(\\.\\d{0,${decimals}})?`)) ?? ['0']
  return Number(cut) + 0
}

/** The part that `truncateDecimals` cuts off. */
export const decimalRemainder = (value: number | string, decimals = 2) => {
  const rest = decimalText(value).split('.')[1]?.slice(decimals)
  return rest ? Number(`0.${'0'.repeat(decimals)}${rest}`) : 0
}

export interface Duration {
  days: number
  hours: number
  minutes: number
  seconds: number
}

const durationOf = (seconds: number): Duration => ({
  days: Math.trunc(seconds / 86400),
  hours: Math.trunc((seconds % 86400) / 3600),
  minutes: Math.trunc((seconds % 3600) / 60),
  seconds: seconds % 60,
})

const twoDigits = new Intl.NumberFormat('en', {
  minimumIntegerDigits: 2,
  maximumFractionDigits: 3,
  useGrouping: false,
})

/**
 * Without a format it returns the parts. With a format, the first "d", "h", "m" and "s" are replaced by days, hours,
 * minutes and seconds.
 */
export function formatDuration(seconds: number): Duration
export function formatDuration(seconds: number, format: string): string
export function formatDuration(seconds: number, format?: string) {
  const { days, hours, minutes, seconds: rest } = durationOf(seconds)
  if (!format) return { days, hours, minutes, seconds: rest }
  const parts = { d: days, h: hours, m: minutes, s: rest }
  return Object.entries(parts).reduce((text, [letter, part]) => text.replace(letter, twoDigits.format(part)), format)
}

/**
 * In the form "01 days 02:03:04". The word is inserted last, so that its letters are not read as parts of the format.
 */
export const formatTimeDuration = (milliseconds: number, format?: string) =>
  format
    ? formatDuration(milliseconds / 1000, format)
    : formatDuration(milliseconds / 1000, 'd * h:m:s').replace('*', () => t('shared.days'))

export const splitTime = (milliseconds: number): Duration => durationOf(Math.trunc(milliseconds / 1000))

type DateValue = ConfigType

/** Without an argument it formats the present moment. For null or undefined it returns an empty text. */
const dateFormat =
  (pattern: string) =>
  (...given: [value?: DateValue]) => {
    const [value] = given
    const absent = value === undefined || value === null || value === ''
    return given.length && absent ? '' : dayjs(value).locale(locale.value).format(pattern)
  }

export const formatDate = dateFormat('YYYY/MM/DD')
export const formatDateTime = dateFormat('YYYY/MM/DD hh:mm A')
export const formatExactTime = dateFormat('YYYY/MM/DD hh:mm:ss A')
export const formatTime = dateFormat('hh:mm A')
/** For lists of shifts, with "am" and "pm" in small letters. */
export const formatShiftTime = dateFormat('hh:mm a')

/** A range from one value to another. Without help, an Arabic text would show the end before the beginning. */
export const rangeText = (from: string, to: string) => `${locale.value === 'ar' ? '\u200F' : ''}${from} - ${to}`

const sizeUnits = ['KB', 'MB', 'GB', 'TB', 'PB', 'EB', 'ZB', 'YB']

export const formatFileSize = (bytes: number, decimalUnits = false, decimals = 2) => {
  const unit = decimalUnits ? 1000 : 1024
  if (Math.abs(bytes) < unit) return `${bytes} B`
  let size = bytes
  let step = -1
  do {
    size /= unit
    step++
  } while (Math.abs(Number(size.toFixed(decimals))) >= unit && step < sizeUnits.length - 1)
  return `${size.toFixed(decimals)} ${sizeUnits[step]}`
}
