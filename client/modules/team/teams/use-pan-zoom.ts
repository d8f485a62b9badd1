import { useEventListener } from '@vueuse/core'
import { reactive, type Ref } from 'vue'

interface Point {
  clientX: number
  clientY: number
}

const distance = (one: Point, other: Point) => Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY)
/** Pixels within which a press is still a click. */
const click = 4
const margin = 48
const smallest = 0.25
const largest = 2

/** Dragging moves the content about in its frame; the wheel and two fingers zoom it. */
export const usePanZoom = (
  frame: Ref<HTMLElement | null>,
  content: Ref<HTMLElement | null>,
  /** Elements that a press is left to. */
  untouched: string,
) => {
  const place = reactive({ x: 0, y: 0, scale: 1 })
  const pressed = new Map<number, PointerEvent>()

  /** What lies at the point stays there. */
  const zoom = (factor: number, { clientX, clientY }: Point) => {
    const { left, top } = content.value!.getBoundingClientRect()
    const scale = Math.min(largest, Math.max(smallest, place.scale * factor))
    const growth = scale / place.scale - 1
    place.x -= (clientX - left) * growth
    place.y -= (clientY - top) * growth
    place.scale = scale
  }

  useEventListener(frame, 'pointerdown', event => {
    if (event.button === 0 && !(event.target as Element).closest(untouched)) pressed.set(event.pointerId, event)
  })
  useEventListener(frame, 'pointermove', event => {
    const before = pressed.get(event.pointerId)
    if (!before) return
    if (!event.buttons) return void pressed.delete(event.pointerId)
    if (!frame.value!.hasPointerCapture(event.pointerId)) {
      if (distance(event, before) < click) return
      frame.value!.setPointerCapture(event.pointerId)
    }
    const other = [...pressed.values()].find(({ pointerId }) => pointerId !== event.pointerId)
    if (other) zoom(distance(event, other) / Math.max(1, distance(before, other)), other)
    else {
      place.x += event.clientX - before.clientX
      place.y += event.clientY - before.clientY
    }
    pressed.set(event.pointerId, event)
  })
  for (const end of ['pointerup', 'pointercancel'] as const)
    useEventListener(frame, end, ({ pointerId }) => void pressed.delete(pointerId))
  useEventListener(
    frame,
    'wheel',
    event => {
      event.preventDefault()
      zoom(Math.exp(-event.deltaY / 500), event)
    },
    { passive: false },
  )
  /** What is entered by key, or just came, is brought into sight; the browser would scroll the frame instead. */
  useEventListener(frame, 'focusin', ({ target }) => {
    if (!(target as Element).matches(':focus-visible')) return
    frame.value!.scrollTo(0, 0)
    const [outer, inner] = [frame.value!, target as Element].map(element => element.getBoundingClientRect())
    place.x += Math.max(0, outer.left + margin - inner.left) + Math.min(0, outer.right - margin - inner.right)
    place.y += Math.max(0, outer.top + margin - inner.top) + Math.min(0, outer.bottom - margin - inner.bottom)
  })

  return place
}
