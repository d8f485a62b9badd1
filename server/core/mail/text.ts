import { escapeHtml } from '@contract/markup'

/** Whether the text is a single address, with nothing that a mail's header would read as more. */
export const isAddress = (text: string) =>
  text.length <= 254 && /^[^\s@<>",;:]+@[^\s@<>",;:][^\s@<>",;:.]*\.[^\s@<>",;:]+$/.test(text)

/**
 * Turns a typed text into the body of a mail. Line breaks stay, each line has its own direction, and markup is shown as
 * text.
 */
export const textAsHtml = (text: string) =>
  text
    .split(/\r?\n/)
    .map(line => `<div dir="auto">${escapeHtml(line) || '<br>'}</div>`)
    .join('')
