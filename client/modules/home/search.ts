/** People type Arabic with or without its marks, and may use one form of a letter for another. */
const plain = (text: string) =>
  text
    .toLowerCase()
    .replace(/[\u0640\u064B-\u0652]/g, '')
    .replace(/[أإآ]/g, 'ا')
    .replace(/ى/g, 'ي')
    .replace(/ة/g, 'ه')

/** Results whose title begins with the typed text come first. */
export const ranked = <Found>(all: Found[], typed: string, titleOf: (found: Found) => string) => {
  const begins = (found: Found) => plain(titleOf(found)).replace(/^ال/, '').startsWith(plain(typed).replace(/^ال/, ''))
  return [...all.filter(begins), ...all.filter(found => !begins(found))]
}

/** Whether the text contains all typed words, in any order and with or without their article. */
export const tells = (text: string, typed: string) => {
  const known = plain(text)
  return plain(typed)
    .trim()
    .split(/\s+/)
    .every(word => known.includes(word) || (word.length > 4 && known.includes(word.replace(/^ال/, ''))))
}
