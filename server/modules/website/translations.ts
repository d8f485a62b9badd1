import type { LocalText } from '../../core/columns'
import type { Context } from '../../core/context'
import { asObject, asText } from '../../core/query'
import type { FieldErrors } from '../../core/refusal'
import type { Locale } from '../../core/texts'

export const locales: Locale[] = ['en', 'ar']

/** Answers contain a list of a record's translations. Requests send one entry for each language. */
export const translations =
  <Row, Entry extends object>(entryOf: (row: Row, locale: Locale) => Entry) =>
  (_context: Context, rows: Row[]) =>
    rows.map(row => locales.map(locale => ({ locale, ...entryOf(row, locale) })))

/** The text in the caller's language. */
export const inCallersLanguage =
  <Name extends string>(name: Name) =>
  ({ locale }: Context, rows: Record<Name, LocalText>[]) =>
    rows.map(row => row[name][locale])

const longest = 1000

/** Reads a text that is required in every language. Languages that are not sent keep their text. */
export const readTranslated = (sent: unknown, name: string, before?: LocalText) => {
  const text = { ...before } as LocalText
  const errors: FieldErrors = {}
  for (const locale of locales) {
    const entry = asObject(asObject(sent)[locale])
    if (name in entry) text[locale] = asText(entry[name])
    if (!text[locale]) errors[`translations.${locale}.${name}`] = 'required'
    else if (text[locale].length > longest) errors[`translations.${locale}.${name}`] = 'too_long'
  }
  return { text, errors }
}
