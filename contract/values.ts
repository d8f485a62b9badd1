/** The texts "0" and "false" count as off, because settings and the browser's storage keep flags as texts. */
export const isTruthy = (value: unknown) => ![undefined, null, '', 0, '0', false, 'false'].includes(value as string)

export const isNumeric = (value: unknown) => !Number.isNaN(Number(value))

/** Arabic keyboards have their own digits and their own decimal sign. */
export const westernDigits = (text: string) =>
  text.replace(/[٠-٩۰-۹]/g, digit => String(digit.charCodeAt(0) % 16)).replace('٫', '.')

/** The signs between the digits of a number. Thousands may also stand apart by a blank or an apostrophe. */
export interface NumberSigns {
  group: string
  decimal: string
}

const withoutGaps = (typed: string) => westernDigits(typed).replace(/[\s٬'’]/g, '')

/** Whole groups of thousands, in India also of hundreds, by the sign between them. */
const inGroups = {
  ',': /^-?[1-9]\d{0,2}(,\d{2,3})*,\d{3}(\.\d*)?$/,
  '.': /^-?[1-9]\d{0,2}(\.\d{2,3})*\.\d{3}(,\d*)?$/,
}

/**
 * The number in a text that was typed, pasted or read from a spreadsheet, with Western or Arabic digits. Null if it is
 * none.
 */
export const typedNumber = (typed: string, { decimal }: Partial<NumberSigns> = {}): number | null => {
  const text = withoutGaps(typed)
  const group = decimal === ',' ? '.' : ','
  // Any other comma comes from the decimal key of a phone, and any other point from a calculator.
  const plain = (inGroups[group].test(text) ? text.replaceAll(group, '') : text).replace(',', '.')
  return /^-?(\d+(\.\d*)?|\.\d+)$/.test(plain) ? Number(plain) : null
}

/**
 * Where a comma separates decimals, people type the point of "1.250" either between thousands, as lists show them, or
 * as a calculator does. Returns both numbers; undefined if the text has only one meaning.
 */
export const meaningsOf = (typed: string, { decimal }: NumberSigns): [number, number] | undefined => {
  const text = withoutGaps(typed)
  if (decimal !== ',' || !/^-?[1-9]\d{0,2}\.\d{3}$/.test(text)) return undefined
  return [Number(text.replace('.', '')), Number(text)]
}

export const readNumber = (value: unknown) => {
  if (value === '' || value === null || value === undefined) return undefined
  const number = (typeof value === 'string' ? typedNumber(value) : null) ?? Number(value)
  return Number.isFinite(number) ? number : undefined
}

export const numberOrZero = (value: unknown) => Number(value ?? 0) || 0

/** Adds whole millionths, because sums of fractions become inexact. */
export const exactSum = (values: readonly unknown[]) => {
  // Added separately, so that large amounts stay within the exact range of a number.
  let [units, millionths] = [0, 0]
  for (const value of values.map(numberOrZero)) {
    units += Math.trunc(value)
    millionths += Math.round((value % 1) * 1e6)
  }
  return Number((units + millionths / 1e6).toFixed(6)) || 0
}

export const sumOf = <Row>(rows: readonly Row[], key: keyof Row) => exactSum(rows.map(row => row[key]))

/** A percentage of zero is 0. */
export const percentOf = (part: unknown, whole: unknown) =>
  numberOrZero(whole) ? (numberOrZero(part) * 100) / numberOrZero(whole) : 0

export const safeJsonParse = <T = any>(text: string | null | undefined, textOnFailure = true, fallback?: T): T => {
  if (!text) return fallback as T
  try {
    return JSON.parse(text)
  } catch {
    return (textOnFailure ? text : fallback) as T
  }
}

export const valueCasts = {
  number(value: number | string, digits = 2) {
    const scale = 10 ** digits
    // Fifteen digits remove the error of binary fractions that would round 1.005 down.
    const scaled = Number((Number(value) * scale).toPrecision(15))
    return (Math.sign(scaled) * Math.round(Math.abs(scaled))) / scale
  },
}

export const plainPhoneNumber = (phone: unknown): string | undefined => {
  const number = phone && typeof phone === 'object' && 'value' in phone ? phone.value : phone
  return typeof number === 'string' || typeof number === 'number' ? String(number).replace('+', '') : undefined
}
