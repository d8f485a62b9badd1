import { build } from '../build'

export const absoluteUrl = (path = '') => `${location.protocol}//${location.host}${path}`

/** Opens a public page of the suite, which begins where this one is, whatever address is given to others. */
export const openPublicPage = (link: string) => {
  const { pathname, search } = new URL(link)
  window.open(build.isMobile ? link : absoluteUrl(pathname + search), '_blank', 'noopener')
}

/** Nearest first. */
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
  /** It could not be loaded; the next call tries again. */
  onError?: () => void
}

/** Adds an outside script once; for one that is already there the callback does not run. */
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
