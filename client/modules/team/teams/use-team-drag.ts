import { useEventListener } from '@vueuse/core'
import { shallowRef, type Ref } from 'vue'
import { everyTeam, moveTeam, type TeamNode, type TeamPlace } from './team-tree'

interface Carried {
  team: TeamNode
  card: HTMLElement
  /** Where it was taken up. */
  from: { x: number; y: number }
  home: DOMRect
}
interface Spot {
  team: TeamNode
  place: TeamPlace
  box: DOMRect
}

const thickness = 4

const holds = ({ left, right, top, bottom }: DOMRect, x: number, y: number) =>
  x > left && x < right && y > top && y < bottom

/** A team is carried by its handle, with its whole branch; the others stay where they are until it is dropped. */
export const useTeamDrag = (
  frame: Ref<HTMLElement | null>,
  nodes: Ref<TeamNode[]>,
  /** How much the chart is enlarged. */
  view: { scale: number },
) => {
  let carried: Carried | undefined
  let spot: Spot | undefined
  /** Shows where the team would go. */
  const mark = shallowRef<Record<string, string>>()

  const teamOf = ({ dataset }: HTMLElement) => everyTeam(nodes.value).find(({ key }) => key === dataset.team)

  /** Beside the card that is pointed at, or below it where its middle or the room under it is meant. */
  const spotAt = (x: number, y: number): Spot | undefined => {
    const item = document.elementFromPoint(x, y)?.closest<HTMLElement>('[data-team]')
    const team = item && frame.value!.contains(item) && teamOf(item)
    if (!team || holds(carried!.home, x, y)) return
    const box = item.firstElementChild!.getBoundingClientRect()
    const across = (x - box.left) / box.width
    if (y > box.bottom || (across > 0.3 && across < 0.7)) return { team, place: 'below', box }
    const first = across < 0.5 === (getComputedStyle(item).direction === 'ltr')
    return { team, place: first ? 'before' : 'after', box }
  }

  const markOf = ({ place, box }: Spot, x: number) => {
    const { left, top } = frame.value!.getBoundingClientRect()
    const side = x < box.left + box.width / 2 ? box.left - thickness : box.right
    const [at, size] =
      place === 'below'
        ? [
            { x: box.left, y: box.bottom + thickness },
            { width: box.width, height: thickness },
          ]
        : [
            { x: side, y: box.top },
            { width: thickness, height: box.height },
          ]
    return {
      left: `${at.x - left}px`,
      top: `${at.y - top}px`,
      width: `${size.width}px`,
      height: `${size.height}px`,
    }
  }

  const letGo = () => {
    carried?.card.removeAttribute('style')
    carried = spot = mark.value = undefined
  }

  useEventListener(frame, 'pointerdown', event => {
    const handle = (event.target as Element).closest('.drag-handle')
    const card = handle?.closest<HTMLElement>('[data-team]')
    const team = card && teamOf(card)
    if (!team || event.button !== 0 || carried) return
    frame.value!.setPointerCapture(event.pointerId)
    carried = { team, card, from: { x: event.clientX, y: event.clientY }, home: card.getBoundingClientRect() }
  })
  useEventListener(frame, 'pointermove', ({ clientX: x, clientY: y }) => {
    if (!carried) return
    const { card, from } = carried
    const [right, down] = [x - from.x, y - from.y].map(way => way / view.scale)
    card.style.cssText = `transform: translate(${right}px, ${down}px); z-index: 2; opacity: 0.6; pointer-events: none`
    spot = spotAt(x, y)
    mark.value = spot && markOf(spot, x)
  })
  useEventListener(frame, 'pointerup', () => {
    if (carried && spot) nodes.value = moveTeam(nodes.value, carried.team, spot.team, spot.place)
    letGo()
  })
  useEventListener(frame, 'pointercancel', letGo)

  return { mark }
}
