/**
 * Latin letters, numbers with a sign before or after them, and digits separated by something other than a decimal
 * point.
 */
const turnsInArabic = /[A-Za-z]|[#+-]\d|\d[^\d.,]+\d|\d [%\p{Sc}]/u
const arabicLetter = /\p{Script=Arabic}/u

/**
 * A value for use in a sentence. In an Arabic sentence, the parts of a number such as 1-52, a phone number, a code or
 * an address would change places, and an English one that begins with an Arabic name would be read from its end.
 * Invisible marks around the value prevent that.
 */
export const isolatedIn = (locale: 'en' | 'ar', value: unknown) => {
  const text = String(value ?? '')
  return (locale === 'ar' ? turnsInArabic : arabicLetter).test(text) ? `\u2068${text}\u2069` : text
}

/** For anything that reads a text character by character, such as a spreadsheet or a file name. */
export const withoutMarks = (text: string) => text.replace(/[\u2066-\u2069]/g, '')
