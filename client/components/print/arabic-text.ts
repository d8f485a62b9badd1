import { withoutMarks } from '@contract/isolated'
import bidiFactory from 'bidi-js'

const bidi = bidiFactory()
const arabicLetter = /\p{Script=Arabic}/u
const mark = /\p{Mn}/u

/** By letter, how it looks alone, at the end, at the beginning and in the middle of a word; lam with alef is one letter. */
const forms = new Map<string, string[]>()
// Unicode lists the forms of a letter one after another, in this order.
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

/** The PDF writer draws single glyphs, so every letter is given as the form it takes beside its neighbours. */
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
 * A text as the PDF writer can draw it. At a control character, as the tab of a pasted text, it would drop the rest of the
 * line; the narrow blank between the thousands of some number formats is not in the font.
 */
export const drawable = (text: string) =>
  joinLetters(text.replace(/\r\n?/g, '\n').replace(/(?!\n)[\p{Cc}\u202f]/gu, ' '))

/** After a Latin word numbers belong to it, as in "A4 80", until a bracket or a value ends. */
const ofLatinWord = /\p{Script=Latin}[^\p{Script=Arabic}\u2069)\]]*/u

/** What keeps the order of its parts between Arabic words. */
const figure = new RegExp(
  `(?<!${ofLatinWord.source})(?:${[
    /#\d+(?:[/-]\d+)?/,
    // Days, times and tax numbers; "7-10" is a range, and is read from the right.
    /\d+(?:[/:]\d+)+|\d+(?:-\d+){2,}/,
    // Phone numbers.
    /\+\d[\d ()-]*\d|\d[\d.,]*(?: \d[\d.,]*)+(?: [A-Z]{3}\b)?/,
    // Amounts.
    /(?:\B-)?\d[\d.,]* [A-Z]{3}\b/,
  ]
    .map(({ source }) => source)
    .join('|')})`,
  'gu',
)

/**
 * One line in the order in which its glyphs stand from left to right. A line in one script only runs its own way whatever
 * the page does: a phone number or an amount must not turn round in an Arabic document. In an English one, a line of both
 * scripts runs the way of its first letter.
 */
export const visualOrder = (line: string, rightToLeft: boolean) => {
  if (!arabicLetter.test(line)) return withoutMarks(line)
  const direction = rightToLeft || !/^\P{L}*\p{Script=Latin}/u.test(line) ? 'rtl' : 'ltr'
  const isolated = line.replace(figure, '\u2066$&\u2069')
  return withoutMarks(bidi.getReorderedString(isolated, bidi.getEmbeddingLevels(isolated, direction)))
}
