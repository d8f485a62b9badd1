/** Used after accents are removed. Marks above and below Arabic letters are not transcribed. */
const arabic: Record<string, string> = {
  ا: 'a',
  ب: 'b',
  ت: 't',
  ث: 'th',
  ج: 'g',
  ح: 'h',
  خ: 'kh',
  د: 'd',
  ذ: 'th',
  ر: 'r',
  ز: 'z',
  س: 's',
  ش: 'sh',
  ص: 's',
  ض: 'd',
  ط: 't',
  ظ: 'z',
  ع: 'a',
  غ: 'gh',
  ف: 'f',
  ق: 'k',
  ك: 'k',
  ل: 'l',
  م: 'm',
  ن: 'n',
  ه: 'h',
  ة: 'a',
  و: 'w',
  ي: 'y',
  ى: 'a',
}

const longest = 60

/** Converts a name for use in an address: "Office Chair!" becomes "office-chair". */
export const slugOf = (name: string) =>
  name
    .slice(0, 1000)
    .normalize('NFKD')
    .toLowerCase()
    .replace(/[\u0620-\u064a]/g, letter => arabic[letter] ?? '')
    .replace(/[^a-z0-9\s_-]/g, '')
    .replace(/[\s_-]+/g, '-')
    .slice(0, longest)
    .replace(/^-|-$/g, '')
