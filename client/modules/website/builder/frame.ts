import animate from 'animate.css/animate.min.css?url'
// Companies' pages are made for this release. The application's own styles may move on without them.
import leftToRight from 'page-bootstrap/dist/css/bootstrap.min.css?url'
import rightToLeft from 'page-bootstrap/dist/css/bootstrap.rtl.min.css?url'
import type { Locale } from '@/core/i18n'
import { idMark } from './texts'

export const activeMark = 'dpb-editable-active'
export const globalStyleId = 'global-style'

/**
 * Styles for the builder only. They are neither saved nor part of the site. The last one keeps an emptied text visible.
 */
const editing = `
  :root { min-height: 100%; border: 2px solid #efeff5 }
  main * { cursor: default; user-select: none; -webkit-user-select: none; outline: 1px solid transparent !important }
  main [${activeMark}], main [${activeMark}] * { cursor: text; user-select: text; -webkit-user-select: text }
  main :not([${activeMark}]):hover { outline-color: var(--bs-primary) !important }
  main [${idMark}]:empty::after { content: '\\200b'; padding-inline-end: 1em }
  .disabled, :disabled { pointer-events: auto !important }
  iframe { pointer-events: none }
  main:empty::before { content: 'The page is empty. Choose a section to begin.'; display: block; padding: 20vh 1rem; text-align: center; color: #6c757d }
  video::-webkit-media-controls { pointer-events: none !important }
`

/**
 * The style sheets for both directions are loaded at once, so that the page never loses its styles when the language
 * changes.
 */
const sheet = (href: string, direction = '') =>
  `<link rel="stylesheet" href="${href}"${direction && ` data-direction="${direction}"`}>`

const guide = 'Page content: the arrows up and down choose an element, Enter ends its editing'

/** The frame without content. With `edited` it also has the styles that show which elements can be chosen. */
export const frameMarkup = (edited: boolean) => `<!doctype html><html><head><meta charset="utf-8">
  ${sheet(leftToRight, 'ltr')}${sheet(rightToLeft, 'rtl')}${sheet(animate)}
  ${edited ? `<style>${editing}</style>` : ''}
  <style id="${globalStyleId}"></style></head><body><main${edited ? ` tabindex="0" aria-label="${guide}"` : ''}></main></body></html>`

export const turnFrame = ({ documentElement, head }: Document, locale: Locale) => {
  const direction = locale === 'ar' ? 'rtl' : 'ltr'
  Object.assign(documentElement, { lang: locale, dir: direction })
  for (const link of head.querySelectorAll<HTMLLinkElement>('link[data-direction]'))
    link.media = link.dataset.direction === direction ? 'all' : 'not all'
}

let previewSheet: Promise<CSSStyleSheet> | undefined

/**
 * The same style sheet for previews in a shadow root. There, widths refer to the host element instead of the window.
 */
export const sheetOfPreviews = () =>
  (previewSheet ??= fetch(leftToRight, { headers: { accept: 'text/css' } })
    .then(answer => answer.text())
    .then(css => css.replaceAll(':root', ':host').replace(/@media (?=\([^)]*width[^)]*\)\{)/g, '@container '))
    .then(css => new CSSStyleSheet().replace(css)))
