import ltrSheet from 'bootstrap/dist/css/bootstrap.min.css?url'
import rtlSheet from 'bootstrap/dist/css/bootstrap.rtl.min.css?url'
import { kitLanguage, type KitLanguage } from './kit-language'

export type Direction = 'ltr' | 'rtl'

const addresses: Record<Direction, string> = { ltr: ltrSheet, rtl: rtlSheet }
const sheets = new Map<Direction, HTMLLinkElement>()

let arabic: KitLanguage = {}

/**
 * Loads the style sheet before the direction changes and keeps it switched off until then. So the page is never without
 * styles.
 */
const loadSheet = (direction: Direction) =>
  new Promise<void>(resolve => {
    if (sheets.has(direction)) return resolve()
    const link = document.createElement('link')
    Object.assign(link, { rel: 'stylesheet', href: addresses[direction], media: 'not all' })
    link.onload = () => {
      sheets.set(direction, link)
      resolve()
    }
    // If the sheet cannot be loaded, an unstyled page is still better than none.
    link.onerror = () => {
      link.remove()
      resolve()
    }
    // Both sheets are at the same place among the styles, so that the same rules win in both directions.
    const [other] = sheets.values()
    if (other) other.after(link)
    else document.head.prepend(link)
  })

export const loadDirection = async (direction: Direction) => {
  const [kit] = await Promise.all([direction === 'rtl' ? import('./arabic') : undefined, loadSheet(direction)])
  if (kit) arabic = kit.default
}

export const applyDirection = (direction: Direction) => {
  for (const [side, link] of sheets) link.media = side === direction ? 'all' : 'not all'
  document.documentElement.dir = direction
  document.body.classList.toggle('app-rtl', direction === 'rtl')
  kitLanguage.value = direction === 'rtl' ? arabic : {}
}
