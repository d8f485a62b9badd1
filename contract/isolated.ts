/** Latin letters, numbers with a sign before or after them, and digits with something other than a decimal point between. */
const turnsRound = /[A-Za-z]|[#+-]\d|\d[^\d.,]+\d|\d [%\p{Sc}]/u

/**
 * A value as it stands in a sentence. In an Arabic one, the parts of a number such as 1-52, of a phone number, a code or an
 * address would change places, unless marks that nobody sees hold them together.
 */
export const isolatedIn = (locale: 'en' | 'ar', value: unknown) => {
  const text = String(value ?? '')
  return locale === 'ar' && turnsRound.test(text) ? `\u2068${text}\u2069` : text
}

/** For whatever reads a text letter by letter, as a spreadsheet or the name of a file. */
export const withoutMarks = (text: string) => text.replace(/[\u2066-\u2069]/g, '')
