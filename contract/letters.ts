/** Forms of letters and digits that people type for one another, each at the place of the one that stands for them. */
const forms = 'أإآٱةىؤئ٠١٢٣٤٥٦٧٨٩'
const ones = 'ااااهيوي0123456789'
/** The stretching of letters, and the marks over and under them. */
const marks = 'ـ\u064B\u064C\u064D\u064E\u064F\u0650\u0651\u0652\u0670'

/** What the database's `translate` takes to do the same. */
export const letterForms = [forms + marks, ones] as const

export const hasLetterForms = (text: string) => /[\u0600-\u06FF]/.test(text)

/**
 * A text as it is compared and searched: in lower case, and in Arabic without marks and in one form of each letter.
 * "مكتبه الامل" and "مكتبة الأمل" are the same.
 */
export const plainLetters = (text: string) => {
  const lower = text.toLowerCase()
  if (!hasLetterForms(lower)) return lower
  return Array.from(lower, letter => {
    const place = letterForms[0].indexOf(letter)
    return place < 0 ? letter : (ones[place] ?? '')
  }).join('')
}
