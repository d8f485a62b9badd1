import { useEventListener } from '@vueuse/core'
import { nextTick, onMounted, reactive, type Ref } from 'vue'

export interface Point {
  clientX: number
  clientY: number
}

const distance = (one: Point, other: Point) => Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY)
/** If the pointer moves fewer pixels than this, the press is still a click. */
const click = 4
const margin = 48
const smallest = 0.25
const largest = 2
/** At a smaller scale names cannot be read and buttons are too small to press. */
const legible = 0.6

/** Lets the user drag the content inside its frame, and zoom it with the wheel or two fingers. */
export const usePanZoom = (
  frame: Ref<HTMLElement | null>,
  content: Ref<HTMLElement | null>,
  /** A selector of elements on which pressing does not drag the content. */
  untouched: string,
) => {
  const view = reactive({ x: 0, y: 0, scale: 1 })
  const pressed = new Map<number, PointerEvent>()

  const boxes = (inner: Element = content.value!) =>
    [frame.value!, inner].map(element => element.getBoundingClientRect())

  /** Zooms the content around this point, which stays in its place. */
  const zoom = (factor: number, { clientX, clientY }: Point) => {
    const { left, top } = content.value!.getBoundingClientRect()
    const scale = Math.min(largest, Math.max(smallest, view.scale * factor))
    const growth = scale / view.scale - 1
    view.x -= (clientX - left) * growth
    view.y -= (clientY - top) * growth
    view.scale = scale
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
      view.x += event.clientX - before.clientX
      view.y += event.clientY - before.clientY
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
  /** Moves a control that gets the focus by keyboard into view. Otherwise the browser would scroll the frame. */
  useEventListener(frame, 'focusin', ({ target }) => {
    if (!(target as Element).matches(':focus-visible')) return
    frame.value!.scrollTo(0, 0)
    const [outer, inner] = boxes(target as Element)
    view.x += Math.max(0, outer.left + margin - inner.left) + Math.min(0, outer.right - margin - inner.right)
    view.y += Math.max(0, outer.top + margin - inner.top) + Math.min(0, outer.bottom - margin - inner.bottom)
  })

  /** Moves the content while the pointer is near an edge, to show what is beyond it. `time` is in milliseconds. */
  const creep = ({ clientX, clientY }: Point, time: number) => {
    const [outer, inner] = boxes()
    const step = Math.min(time, 50) * 0.6
    if (clientX < outer.left + margin && inner.left < outer.left) view.x += step
    if (clientX > outer.right - margin && inner.right > outer.right) view.x -= step
    if (clientY < outer.top + margin && inner.top < outer.top) view.y += step
    if (clientY > outer.bottom - margin && inner.bottom > outer.bottom) view.y -= step
  }

  /** Wide content is made smaller at first, but not too small to read, and its middle is shown. */
  onMounted(async () => {
    view.scale = Math.max(legible, frame.value!.offsetWidth / content.value!.offsetWidth || 1)
    await nextTick()
    if (!frame.value) return
    const [outer, inner] = boxes()
    view.x = (outer.left + outer.right - inner.left - inner.right) / 2
  })

  return { view, creep }
}

export type PanZoom = ReturnType<typeof usePanZoom>
