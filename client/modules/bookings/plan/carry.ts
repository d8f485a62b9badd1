import { useEventListener, useRafFn } from '@vueuse/core'
import { onScopeDispose } from 'vue'
import { edgeScroll } from './edge-scroll'

/** How long a finger must rest on a card before the card is lifted. Before that, the movement scrolls. */
const holdTime = 300
const leastMove = 5

interface Carried {
  card: HTMLElement
  start: PointerEvent
  pointer: PointerEvent
  ghost?: HTMLElement
  target?: Element | null
}

interface Options {
  /** The element that scrolls when a card is held at its edge. */
  scroller: () => HTMLElement | undefined
  lifted?: () => void
  /** Called with the `data-carry` of the card and the `data-drop` of the element under the pointer. */
  dropped: (card: string, target: string) => void
}

/**
 * Cards with `data-carry` can be dragged onto elements with `data-drop`: immediately by mouse, and after a short hold
 * by finger.
 */
export const useCarry = ({ scroller, lifted, dropped }: Options) => {
  let carried: Carried | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  let scrollAlong: ReturnType<typeof edgeScroll> | undefined

  const mark = (target?: Element | null) => {
    if (carried!.target === target) return
    carried!.target?.classList.remove('carry-over')
    carried!.target = target
    target?.classList.add('carry-over')
  }
  const follow = () => {
    if (!carried?.ghost) return
    const { ghost, start, pointer } = carried
    ghost.style.translate = `${pointer.clientX - start.clientX}px ${pointer.clientY - start.clientY}px`
    mark(document.elementFromPoint(pointer.clientX, pointer.clientY)?.closest('[data-drop]'))
    scrollAlong?.(pointer)
  }
  const frames = useRafFn(follow, { immediate: false })

  const lift = () => {
    const { card } = carried!
    const { left, top, width, height } = card.getBoundingClientRect()
    const ghost = card.cloneNode(true) as HTMLElement
    ghost.classList.add('carry-ghost')
    ghost.setAttribute('aria-hidden', 'true')
    Object.assign(ghost.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` })
    document.body.append(ghost)
    carried!.ghost = ghost
    const element = scroller()
    scrollAlong = element && edgeScroll(element)
    lifted?.()
    frames.resume()
  }
  const end = (drops = false) => {
    clearTimeout(timer)
    frames.pause()
    if (drops) follow()
    const { ghost, target, card } = carried ?? {}
    if (carried) mark(undefined)
    carried = undefined
    ghost?.remove()
    if (drops && ghost && target) dropped(card!.dataset.carry!, (target as HTMLElement).dataset.drop!)
  }
  const isHeld = (event: PointerEvent) => carried?.pointer.pointerId === event.pointerId

  useEventListener(document, 'pointerdown', event => {
    const target = event.target as Element
    const card = target.closest<HTMLElement>('[data-carry]')
    if (!card || event.button || carried || target.closest('button, a')) return
    carried = { card, start: event, pointer: event }
    if (event.pointerType !== 'mouse') timer = setTimeout(lift, holdTime)
  })
  useEventListener(document, 'pointermove', event => {
    if (!isHeld(event)) return
    const { start, ghost } = carried!
    carried!.pointer = event
    if (ghost || Math.hypot(event.clientX - start.clientX, event.clientY - start.clientY) <= leastMove) return
    if (event.pointerType === 'mouse') lift()
    else end()
  })
  useEventListener(document, 'pointerup', event => isHeld(event) && end(true))
  useEventListener(document, 'pointercancel', event => isHeld(event) && end())
  useEventListener(document, 'keydown', event => event.key === 'Escape' && end())
  // The listener must exist before the touch begins. Otherwise it cannot prevent the page from scrolling.
  useEventListener(document, 'touchmove', event => carried?.ghost && event.preventDefault(), { passive: false })
  useEventListener(document, 'contextmenu', event => carried?.pointer.pointerType === 'touch' && event.preventDefault())
  onScopeDispose(() => end())
}
