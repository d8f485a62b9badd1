import { AsYouType, getCountries, getCountryCallingCode, type CountryCode } from 'libphonenumber-js/min'
import { locale } from '@/core/i18n'
import { settingOf } from '@/core/stores/settings'

/** A phone number as records keep it. */
export interface PhoneNumberValue {
  /** In international form once it is valid, else as typed. */
  value: string
  /** Two letters. */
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

/** Call logs name a country by its dial code. Where several share one, the number itself tells later. */
const countryCalledBy = (dialCode: string) =>
  getCountries().find(code => getCountryCallingCode(code) === dialCode) ?? defaultCountry()

/** Reads whatever a record holds: the object, its JSON text, or a bare number. An object is completed in place. */
export const readPhoneNumber = (given: unknown, country?: string): PhoneNumberValue => {
  const read = typeof given === 'string' ? parse(given) : given
  if (read === '' || read === null || read === undefined) return { value: '', country: defaultCountry() }
  // A number's text may begin with "+" or 0, which its JSON reading would lose.
  const number = typeof read === 'object' ? (read as PhoneNumberValue) : { value: String(given), country: '' }
  number.country ||= country || defaultCountry()
  number.value ??= ''
  if (/^\d+$/.test(number.country)) number.country = countryCalledBy(number.country)
  return number
}

/** What a typed text says: the number, its country and whether it exists there. */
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

/** Every country with its name in the current language and its calling code, by name. */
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
