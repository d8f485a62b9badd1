import { escapeHtml } from '@contract/markup'

/** One address, and nothing that a mail's head would read as more. */
export const isAddress = (text: string) =>
  text.length <= 254 && /^[^\s@<>",;:]+@[^\s@<>",;:]+\.[^\s@<>",;:]+$/.test(text)

/** A typed text as the body of a mail: its lines stay, each in its own direction, and nothing in it is markup. */
export const textAsHtml = (text: string) =>
  text
    .split(/\r?\n/)
    .map(line => `<div dir="auto">${escapeHtml(line) || '<br>'}</div>`)
    .join('')
