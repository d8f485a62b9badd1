import { build } from '../build'

export const absoluteUrl = (path = '') => `${location.protocol}//${location.host}${path}`

/**
 * Opens a public page of the suite at the same host as this page, even if links for others begin with another address.
 */
export const openPublicPage = (link: string) => {
  const { pathname, search } = new URL(link)
  window.open(build.isMobile ? link : absoluteUrl(pathname + search), '_blank', 'noopener')
}

/** The nearest comes first. */
export const ancestorsWithClass = (element: Element, className: string) => {
  const found: Element[] = []
  for (let ancestor = element.parentElement; ancestor; ancestor = ancestor.parentElement)
    if (ancestor.classList.contains(className)) found.push(ancestor)
  return found
}

export const isEvent = (value: unknown): value is Event => value instanceof Event

interface ScriptOptions {
  async?: boolean
  crossorigin?: string
  deffer?: boolean
  /** Called if the script could not be loaded. The next call tries again. */
  onError?: () => void
}

/** Loads an outside script once. If it is already there, the callback is not called. */
export const loadScript = (address: string, options: ScriptOptions = {}, onLoad?: () => void) => {
  const id = btoa(address).slice(0, -1)
  if (document.getElementById(id)) return
  const script = document.createElement('script')
  script.id = id
  script.setAttribute('src', address)
  if (options.async) script.setAttribute('async', 'true')
  if (options.crossorigin) script.setAttribute('crossorigin', options.crossorigin)
  if (options.deffer) script.setAttribute('deffer', 'true')
  if (onLoad) script.addEventListener('load', onLoad)
  script.addEventListener('error', () => {
    script.remove()
    options.onError?.()
  })
  document.head.append(script)
}
