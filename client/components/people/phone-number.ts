import { AsYouType, getCountries, getCountryCallingCode, type CountryCode } from 'libphonenumber-js/min'
import { locale } from '@/core/i18n'
import { settingOf } from '@/core/stores/settings'

/** A phone number in the form in which records store it. */
export interface PhoneNumberValue {
  /** In international form if it is valid, otherwise as typed. */
  value: string
  /** The code of two letters. */
  country: string
}

export const defaultCountry = (): string => settingOf('general.app_country_code') || 'EG'

const parse = (text: string): unknown => {
  try {
    return JSON.parse(text)
  } catch {
    return text
  }
}

/**
 * Call logs contain only a country's dial code. If several countries have the same one, the number itself decides
 * later.
 */
const countryCalledBy = (dialCode: string) =>
  getCountries().find(code => getCountryCallingCode(code) === dialCode) ?? defaultCountry()

/**
 * Reads all stored forms: an object, its JSON text, or a plain number. Missing properties are added to the object
 * itself.
 */
export const readPhoneNumber = (given: unknown, country?: string): PhoneNumberValue => {
  const read = typeof given === 'string' ? parse(given) : given
  if (read === '' || read === null || read === undefined) return { value: '', country: defaultCountry() }
  // A number can begin with "+" or 0. Reading it as JSON would lose that.
  const number = typeof read === 'object' ? (read as PhoneNumberValue) : { value: String(given), country: '' }
  number.country ||= country || defaultCountry()
  number.value ??= ''
  if (/^\d+$/.test(number.country)) number.country = countryCalledBy(number.country)
  return number
}

/** Reads a typed number: its standard form, its country, and whether it is valid there. */
export const checkPhoneNumber = (text: string, country: string) => {
  const typing = new AsYouType(country as CountryCode)
  typing.input(text)
  const number = typing.getNumber()
  const valid = Boolean(number?.isValid())
  return {
    valid,
    value: valid ? number!.number : text,
    country: (valid && number!.country) || typing.getCountry() || country,
  }
}

interface PhoneCountry {
  code: string
  name: string
  calling: string
}

const countries = new Map<string, PhoneCountry[]>()

/** All countries with their names in the current language and their dial codes, sorted by name. */
export const phoneCountries = () => {
  const language = locale.value
  if (!countries.has(language)) {
    const names = new Intl.DisplayNames([language], { type: 'region' })
    const named = getCountries().map(code => ({
      code,
      name: names.of(code) ?? code,
      calling: `+${getCountryCallingCode(code)}`,
    }))
    countries.set(
      language,
      named.sort((a, b) => a.name.localeCompare(b.name, language)),
    )
  }
  return countries.get(language)!
}
