import { between, leastBox, plan, withinPlan, type EntityLayout } from '@contract/bookings'
import { useRafFn } from '@vueuse/core'
import { nextTick } from 'vue'
import { edgeScroll } from './edge-scroll'

type Box = Required<EntityLayout>
type Point = [across: number, down: number]

const axes = [
  ['x', 'width'],
  ['y', 'height'],
] as const

/** The edges that are pulled: -1 for the left or upper one, 1 for the right or lower one. */
type Edges = Point

/** The box after its pulled edges were moved. The opposite edges stay. */
export const resized = (box: Box, edges: Edges, by: Point): Box => {
  const next = { ...box }
  for (const [axis, [start, size]] of axes.entries()) {
    const end = box[start] + box[size]
    if (edges[axis] < 0) {
      next[start] = between(box[start] + by[axis], 0, end - leastBox[size])
      next[size] = end - next[start]
    }
    if (edges[axis] > 0) next[size] = between(box[size] + by[axis], leastBox[size], plan[size] - box[start])
  }
  return next
}

/** A finger needs a larger area than a mouse pointer. */
const reachOf = ({ pointerType }: PointerEvent) => (pointerType === 'mouse' ? 8 : 24)

/** A shorter movement is a click. */
const leastMove = 3

/** How far an arrow key moves a box: half a square of the grid. */
const keyStep = 20
const arrows: Record<string, Point> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
}

interface Hold {
  pointer: PointerEvent
  grip: Point
  box: Box
  edges: Edges
  moved: boolean
}

/**
 * Lets the user move and resize a box by mouse, pen or finger, even while the plan scrolls. Afterwards the box moves
 * smoothly to the nearest valid place.
 */
export const useBox = (
  element: () => HTMLElement,
  layout: () => EntityLayout | null | undefined,
  changed: (layout: EntityLayout) => void,
) => {
  let held: Hold | undefined
  let last: Point = [0, 0]
  let speed: Point = [0, 0]
  let scrollAlong: ReturnType<typeof edgeScroll>

  const pointOf = ({ clientX, clientY }: PointerEvent): Point => {
    const { left, top } = element().parentElement!.getBoundingClientRect()
    return [clientX - left, clientY - top]
  }
  const boxNow = (): Box => {
    const { offsetWidth: width, offsetHeight: height } = element()
    return { x: layout()?.x ?? 0, y: layout()?.y ?? 0, width, height }
  }
  const edgesAt = (event: PointerEvent): Edges => {
    const { left, right, top, bottom } = element().getBoundingClientRect()
    const reach = reachOf(event)
    const pulled = (before: number, behind: number) => (before < reach ? -1 : behind < reach ? 1 : 0)
    return [pulled(event.clientX - left, right - event.clientX), pulled(event.clientY - top, bottom - event.clientY)]
  }

  const follow = ({ pointer, grip, box, edges }: Hold) => {
    const at = pointOf(pointer)
    const by: Point = [at[0] - grip[0], at[1] - grip[1]]
    if (!held!.moved && Math.hypot(...by) < leastMove) return
    held!.moved = true
    if (edges.some(Boolean)) changed(resized(box, edges, by))
    else changed({ x: box.x + by[0], y: box.y + by[1] })
    speed = [0, 1].map(axis => 0.6 * (by[axis] - last[axis]) + 0.4 * speed[axis]) as Point
    last = by
    scrollAlong(pointer)
  }
  const glide = () => {
    const { x, y, width, height } = boxNow()
    speed = speed.map(pace => pace * 0.9) as Point
    const rests = Math.hypot(...speed) < 0.5
    const next = { x: x + speed[0], y: y + speed[1] }
    if (rests) frames.pause()
    const { x: restX, y: restY } = withinPlan({ ...next, width, height })
    changed(rests ? { x: restX, y: restY } : next)
  }
  const frames = useRafFn(() => (held ? follow(held) : glide()), { immediate: false })

  const release = (event: PointerEvent) => {
    if (held?.pointer.pointerId !== event.pointerId) return
    const glides = held.moved && !held.edges.some(Boolean)
    held = undefined
    if (!glides) frames.pause()
  }
  return {
    pointerdown(event: PointerEvent) {
      if (event.button || held || (event.target as Element).closest('button')) return
      element().setPointerCapture(event.pointerId)
      scrollAlong = edgeScroll(element().closest<HTMLElement>('.scroller')!)
      held = { pointer: event, grip: pointOf(event), box: boxNow(), edges: edgesAt(event), moved: false }
      last = speed = [0, 0]
      frames.resume()
    },
    pointermove(event: PointerEvent) {
      if (held?.pointer.pointerId === event.pointerId) held.pointer = event
    },
    /** The arrow keys move the box. With Shift, they move its right and lower edges. */
    async keydown(event: KeyboardEvent) {
      const arrow = arrows[event.key]
      if (!arrow || held || event.target !== element()) return
      event.preventDefault()
      const by: Point = [arrow[0] * keyStep, arrow[1] * keyStep]
      const box = boxNow()
      if (event.shiftKey) changed(resized(box, [Math.abs(arrow[0]), Math.abs(arrow[1])], by))
      else {
        const { x, y } = withinPlan({ ...box, x: box.x + by[0], y: box.y + by[1] })
        changed({ x, y })
      }
      await nextTick()
      element().scrollIntoView({ block: 'nearest', inline: 'nearest' })
    },
    pointerup: release,
    pointercancel: release,
  }
}
