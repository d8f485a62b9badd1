import { westernDigits } from '@contract/values'

/** The number in what was typed or pasted, in either script; null when there is none. */
export const typedNumber = (typed: string): number | null => {
  const text = westernDigits(typed).replace(/[\s٬]/g, '')
  // Commas group thousands; any other is the decimal key of a phone.
  const plain = /^-?[1-9]\d{0,2}(,\d{3})+(\.\d*)?$/.test(text) ? text.replaceAll(',', '') : text.replace(',', '.')
  return /^-?(\d+\.?\d*|\.\d+)$/.test(plain) ? Number(plain) : null
}
