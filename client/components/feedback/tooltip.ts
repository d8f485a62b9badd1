/*
 * Shows a short text next to an element while the pointer or the focus is on it. One bubble, built
 * when the module loads, serves the whole page: `show` fills and places it, and `hide` takes it
 * out of the document. The directive keeps the current text on the element itself, where `show`
 * reads it when an event arrives.
 */
import type { ObjectDirective } from 'vue'

type Tipped = HTMLElement & { tip?: string | null }

const gap = 6
const bubble = document.createElement('div')
bubble.className = 'tooltip show'
bubble.role = 'tooltip'
bubble.style.cssText = 'position:fixed;pointer-events:none;z-index:9600'
const text = document.createElement('div')
text.className = 'tooltip-inner'
bubble.append(text)

/**
 * Keeps a margin of 6: a bubble 200 wide in a room of 1000 starts between 6 and 794. If it is
 * wider than the room, `Math.max` wins and it starts at 6.
 */
const clamp = (place: number, size: number, room: number) => Math.max(gap, Math.min(place, room - size - gap))

/** Above the element if there is room, otherwise below it. */
const show = ({ currentTarget }: Event) => {
  const element = currentTarget as Tipped
  if (!element.tip) return
  text.textContent = element.tip
  // The bubble must be in the document, with its text, before it is measured. Outside the document
  // its size is 0.
  document.body.append(bubble)
  const spot = element.getBoundingClientRect()
  const { width, height } = bubble.getBoundingClientRect()
  const above = spot.top - height - gap
  bubble.style.left = `${clamp(spot.left + (spot.width - width) / 2, width, innerWidth)}px`
  bubble.style.top = `${above > 0 ? above : spot.bottom + gap}px`
}
const hide = () => bubble.remove()

/**
 * An empty text removes the description and makes `show` return early.
 */
const tell = (element: Tipped, tip: string | null | undefined) => {
  element.tip = tip
  if (tip) element.setAttribute('aria-description', tip)
  else element.removeAttribute('aria-description')
}

/** `v-tooltip="text"` */
export const tooltip: ObjectDirective<Tipped, string | null | undefined> = {
  mounted(element, { value }) {
    tell(element, value)
    for (const event of ['mouseenter', 'focusin']) element.addEventListener(event, show)
    for (const event of ['mouseleave', 'focusout', 'click']) element.addEventListener(event, hide)
  },
  updated: (element, { value }) => tell(element, value),
  beforeUnmount: hide,
}
