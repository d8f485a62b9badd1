import { extraTaxRates } from '@contract/extra-tax'
import { settings } from '../build'
import type { AnyRecord } from '../crud'
import { t } from '../i18n'

export const extraTaxRateOptions = () =>
  Object.entries(extraTaxRates).map(([value, rate]) => ({
    label: `${t(`shared.cso_extra_tax_${value}`)} (${rate * 100}%)`,
    value,
  }))

export const billingFrequencyOptions = () =>
  [
    ['none', 'none'],
    ['full', 'full'],
    ['monthly', 'monthly'],
    ['quarterly', 'quarterly'],
    ['half_year', 'half_yearly'],
    ['yearly', 'yearly'],
  ].map(([value, key]) => ({ label: t(`shared.${key}`), value }))

export const monthNumbers = Array.from({ length: 12 }, (_, index) => index + 1)

/** 0 is Sunday. */
export const WeekDays = [0, 1, 2, 3, 4, 5, 6]

/** Reads JSON that is in an address as base64. Undefined if it cannot be read. */
export const decodeBase64Json = <T = AnyRecord>(text: unknown): T | undefined => {
  try {
    return JSON.parse(atob(String(text)))
  } catch {
    return undefined
  }
}

export const chunkArray = <T>(list: readonly T[], size: number): T[][] =>
  Array.from({ length: Math.ceil(list.length / size) }, (_, index) => list.slice(index * size, (index + 1) * size))

/** The same entries in the same order, but one of them has another key. */
export const renameKey = (record: AnyRecord, key: string, renamed: string): AnyRecord =>
  Object.fromEntries(Object.entries(record).map(([name, value]) => [name === key ? renamed : name, value]))

const guide = (path: string) => `${settings.documentationUrl}/${path}`

/** Pages in the documentation. */
export const guides = {
  url: settings.documentationUrl,
  common: {
    errorReporting: guide('books/alakhtaaa-oalmshakl/page/alablagh-aan-mshakl-alntham'),
    salesOffers: { types: guide('books/aarod-almbyaaat/page/anoaaa-aarod-almbyaaat') },
  },
}
