import { required } from '@vuelidate/validators'
import type { AnyRecord } from '@/core/crud'
import { supportedLocales, type Locale } from '@/core/i18n'

type Translations<Entry> = Record<Locale, Entry>

const forEach = <Value>(value: (locale: Locale) => Value) =>
  Object.fromEntries(supportedLocales.map(locale => [locale, value(locale)])) as Translations<Value>

export const blankTranslations = <Entry extends AnyRecord>(blank: () => Entry) => forEach(blank)

/**
 * Makes the values of a form from the translations of a record: one entry for each language, with only the fields of
 * the form. The translations of a page also contain all texts of its content.
 */
export const readTranslations = <Entry extends AnyRecord>(
  list: (Partial<Entry> & { locale: Locale })[] | undefined,
  blank: () => Entry,
) =>
  forEach(locale => {
    const stored = list?.find(entry => entry.locale === locale)
    return Object.fromEntries(Object.entries(blank()).map(([name, value]) => [name, stored?.[name] ?? value])) as Entry
  })

export const neededInAll = (name: string) => ({ translations: forEach(() => ({ [name]: { required } })) })

export const trimmedTranslations = <Entry extends AnyRecord>(translations: Translations<Entry>, name: keyof Entry) =>
  forEach(locale => ({ ...translations[locale], [name]: translations[locale][name].trim() }))
