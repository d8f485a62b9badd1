import { onKeyStroke, useEventListener, useRafFn } from '@vueuse/core'
import { nextTick, shallowRef, type Ref } from 'vue'
import { everyTeam, moveTeam, type TeamNode, type TeamPlace } from './team-tree'
import type { PanZoom, Point } from './use-pan-zoom'

interface Carried {
  /** The element of the team and its branch. It keeps its place while they are being dragged. */
  item: HTMLElement
  /** The point at which the user holds the team, relative to the corner of that element, in pixels of the chart. */
  grip: [x: number, y: number]
  pointer: Point
}
interface Spot {
  item: HTMLElement
  place: TeamPlace
}

const thickness = 4

const boxOf = (element: Element) => element.getBoundingClientRect()
const cardOf = (item: Element) => boxOf(item.firstElementChild!)
const itemsOf = (row: Element) => [...row.children].filter(item => boxOf(item).width) as HTMLElement[]

/**
 * Lets the user drag a team by its handle, together with its branch. The other teams stay in place until it is dropped.
 */
export const useTeamDrag = (frame: Ref<HTMLElement | null>, nodes: Ref<TeamNode[]>, { view, creep }: PanZoom) => {
  let carried: Carried | undefined
  /** The style of the mark that shows where the team would go. */
  const mark = shallowRef<Record<string, string>>()

  const teamOf = ({ dataset }: HTMLElement) => everyTeam(nodes.value).find(({ key }) => key === dataset.team)!

  /**
   * Searches from the top row down to the row at the pointer, so that there is a place for every point of the frame.
   */
  const spotIn = (row: Element, { clientX: x, clientY: y }: Point): Spot | undefined => {
    const away = (item: Element) => Math.max(boxOf(item).left - x, x - boxOf(item).right)
    const [item] = itemsOf(row).sort((one, other) => away(one) - away(other))
    if (item === carried!.item) return
    const card = cardOf(item)
    const across = (x - card.left) / card.width
    if (y > card.bottom && itemsOf(item.lastElementChild!).length)
      return spotIn(item.lastElementChild!, { clientX: x, clientY: y })
    if (y > card.bottom ? away(item) < 0 : y > card.top && across > 0.3 && across < 0.7) return { item, place: 'below' }
    const first = across < 0.5 === (getComputedStyle(item).direction === 'ltr')
    return { item, place: first ? 'before' : 'after' }
  }

  const spotAt = (point: Point) => {
    const { left, right, top, bottom } = boxOf(frame.value!)
    const { clientX: x, clientY: y } = point
    return x > left && x < right && y > top && y < bottom ? spotIn(frame.value!.querySelector('ul')!, point) : undefined
  }

  const markOf = ({ item, place }: Spot, x: number) => {
    const [card, outer] = [cardOf(item), boxOf(frame.value!)]
    const side = x < card.left + card.width / 2 ? card.left - 2 * thickness : card.right + thickness
    const [left, top, width, height] =
      place === 'below'
        ? [card.left, card.bottom + thickness, card.width, thickness]
        : [side, card.top, thickness, card.height]
    return { left: `${left - outer.left}px`, top: `${top - outer.top}px`, width: `${width}px`, height: `${height}px` }
  }

  const gripAt = (item: Element, { clientX, clientY }: Point): Carried['grip'] => {
    const { left, top } = boxOf(item)
    return [(clientX - left) / view.scale, (clientY - top) / view.scale]
  }

  // Runs with every frame, since the chart can move while the pointer stands still.
  const following = useRafFn(
    ({ delta }) => {
      const { item, grip, pointer } = carried!
      const [x, y] = gripAt(item, pointer)
      item.style.setProperty('--carried', `${x - grip[0]}px ${y - grip[1]}px`)
      const spot = spotAt(pointer)
      mark.value = spot && markOf(spot, pointer.clientX)
      creep(pointer, delta)
    },
    { immediate: false },
  )

  const letGo = () => {
    following.pause()
    carried?.item.classList.remove('carried')
    carried = mark.value = undefined
  }

  useEventListener(frame, 'pointerdown', event => {
    const item = (event.target as Element).closest('.drag-handle')?.closest<HTMLElement>('[data-team]')
    if (!item || event.button !== 0 || carried) return
    frame.value!.setPointerCapture(event.pointerId)
    carried = { item, grip: gripAt(item, event), pointer: event }
    item.style.removeProperty('--carried')
    item.classList.add('carried')
    following.resume()
  })
  useEventListener(frame, 'pointermove', event => carried && (carried.pointer = event))
  useEventListener(frame, 'pointerup', event => {
    const spot = carried && spotAt(event)
    if (spot) nodes.value = moveTeam(nodes.value, teamOf(carried!.item), teamOf(spot.item), spot.place)
    letGo()
  })
  useEventListener(frame, 'pointercancel', letGo)

  /**
   * The arrow keys move a team: left and right past the team beside it, up beside the team above it, and down below the
   * team before it.
   */
  useEventListener(frame, 'keydown', async ({ target, key }) => {
    const item = (target as Element).closest('.drag-handle')?.closest<HTMLElement>('[data-team]')
    if (!item) return
    const [former, next] = [item.previousElementSibling, item.nextElementSibling]
    const [left, right] = getComputedStyle(item).direction === 'rtl' ? [next, former] : [former, next]
    const aside = { ArrowLeft: left, ArrowRight: right }[key]
    const place = key === 'ArrowDown' ? 'below' : aside && aside === former ? 'before' : 'after'
    const other = aside ?? { ArrowUp: item.parentElement!.closest('[data-team]'), ArrowDown: former }[key]
    if (!other) return
    nodes.value = moveTeam(nodes.value, teamOf(item), teamOf(other as HTMLElement), place)
    await nextTick()
    frame.value!.querySelector<HTMLElement>(`[data-team="${item.dataset.team}"] .drag-handle`)?.focus()
  })
  onKeyStroke('Escape', letGo)

  return { mark }
}
