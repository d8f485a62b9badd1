import { plainLetters as plain } from '@contract/letters'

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
