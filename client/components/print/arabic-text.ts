import { withoutMarks } from '@contract/isolated'
import bidiFactory from 'bidi-js'

const bidi = bidiFactory()
const arabicLetter = /\p{Script=Arabic}/u
const mark = /\p{Mn}/u

/**
 * For each letter, its forms: alone, at the end, at the beginning and in the middle of a word. Lam followed by alef is
 * one letter.
 */
const forms = new Map<string, string[]>()
// In Unicode, the forms of a letter follow each other in this order.
for (const [first, last] of [
  [0xfe80, 0xfefc],
  [0xfb56, 0xfbad],
  [0xfbfc, 0xfbff],
]) {
  for (let code = first; code <= last; code++) {
    const form = String.fromCharCode(code)
    const letter = form.normalize('NFKC')
    forms.set(letter, [...(forms.get(letter) ?? []), form])
  }
}
const tatweel = 'ـ'
forms.set(tatweel, [tatweel, tatweel, tatweel, tatweel])

const joinsNext = (letter?: string) => (forms.get(letter ?? '')?.length ?? 0) > 2
const joinsPrevious = (letter?: string) => (forms.get(letter ?? '')?.length ?? 0) > 1

/** The PDF writer draws single glyphs. So each letter is replaced by the form that it has next to its neighbors. */
const joinLetters = (text: string) => {
  if (!arabicLetter.test(text)) return text
  const letters = text.match(/ل[آأإا]|[^]/g) ?? []
  const neighbour = (index: number, step: 1 | -1) => {
    do index += step
    while (letters[index] && mark.test(letters[index]))
    return letters[index]
  }
  return letters
    .map((letter, index) => {
      const shapes = forms.get(letter)
      if (!shapes) return letter
      const after = joinsPrevious(letter) && joinsNext(neighbour(index, -1))
      const before = joinsNext(letter) && joinsPrevious(neighbour(index, 1))
      return shapes[(after ? 1 : 0) + (before ? 2 : 0)]
    })
    .join('')
}

/**
 * Prepares a text for the PDF writer. It would lose the rest of a line after a control character, such as a tab in
 * pasted text. The narrow blank between the thousands in some number formats is missing in the font.
 */
export const drawable = (text: string) =>
  joinLetters(text.replace(/\r\n?/g, '\n').replace(/(?!\n)[\p{Cc}\u202f]/gu, ' '))

/** Numbers after a Latin word belong to it, as in "A4 80". This applies until a bracket or value ends. */
const afterLatin = /[^\p{Script=Arabic}\u2069)\]]*/u.source

/* eslint-disable regexp/no-super-linear-move -- `figures` passes over all other digits. */
/** Parts that keep their own order between Arabic words. */
const figure = [
  /#\d+(?:[/-]\d+)?/,
  // Days, times and tax numbers. "7-10" is not included: it is a range and is read from the right.
  /\d+(?:[/:]\d+)+|\d+(?:-\d+){2,}/,
  // Phone numbers.
  /\+\d[\d ()-]*\d|\d[\d.,]*(?: \d[\d.,]*)+(?: [A-Z]{3}\b)?/,
  // Amounts.
  /(?:\B-)?\d[\d.,]* [A-Z]{3}\b/,
]
  .map(({ source }) => source)
  .join('|')
/* eslint-enable */

/** A figure with what follows its currency, or else a Latin word or number that is to be left alone. */
const figures = new RegExp(
  `(${figure})((?<=\\p{Script=Latin})${afterLatin})?|\\p{Script=Latin}${afterLatin}|\\d+`,
  'gu',
)

/**
 * Arranges the characters of a line from left to right as they will be drawn. A line with only one script always has
 * that script's direction, so that a phone number or amount keeps its order in an Arabic document. In an English
 * document, a line with both scripts has the direction of its first letter.
 */
export const visualOrder = (line: string, rightToLeft: boolean) => {
  if (!arabicLetter.test(line)) return withoutMarks(line)
  const direction = rightToLeft || !/^\P{L}*\p{Script=Latin}/u.test(line) ? 'rtl' : 'ltr'
  const isolated = line.replace(figures, (text, found, rest = '') => (found ? `\u2066${found}\u2069${rest}` : text))
  return withoutMarks(bidi.getReorderedString(isolated, bidi.getEmbeddingLevels(isolated, direction)))
}
