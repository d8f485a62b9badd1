import ltrSheet from 'bootstrap/dist/css/bootstrap.min.css?url'
import rtlSheet from 'bootstrap/dist/css/bootstrap.rtl.min.css?url'
import type { ConfigProviderProps } from 'naive-ui'
import { shallowRef } from 'vue'

export type Direction = 'ltr' | 'rtl'
export type KitLanguage = Pick<ConfigProviderProps, 'locale' | 'dateLocale' | 'rtl'>

const addresses: Record<Direction, string> = { ltr: ltrSheet, rtl: rtlSheet }
const sheets = new Map<Direction, HTMLLinkElement>()

/** What the control kit needs to speak the current language; its own default is English. */
export const kitLanguage = shallowRef<KitLanguage>({})
let arabic: KitLanguage = {}

/** The sheet stands ready but unused until the direction turns to it, so the page never shows without one. */
const loadSheet = (direction: Direction) =>
  new Promise<void>(resolve => {
    if (sheets.has(direction)) return resolve()
    const link = document.createElement('link')
    Object.assign(link, { rel: 'stylesheet', href: addresses[direction], media: 'not all' })
    link.onload = () => {
      sheets.set(direction, link)
      resolve()
    }
    // An unstyled page is still of more use than none.
    link.onerror = () => {
      link.remove()
      resolve()
    }
    // Both sheets stand at one place among the styles, so that the same rules win in either direction.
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
