import { until } from '@vueuse/core'
import { ref, type InjectionKey } from 'vue'
import { t } from '@/core/i18n'

/** A list with movable items, in the form in which other lists use it. */
export interface DragPort {
  element(): HTMLElement
  group?: string
  label?: string
  horizontal: boolean
  disabled: boolean
  count(): number
  /** Removes the item at this place from the list and returns it. */
  give(place: number): unknown
  /** Inserts an item there and informs the page. */
  take(item: unknown, place: number): void
}

type MoveByKey = (event: KeyboardEvent) => void
export const moveByKeyKey: InjectionKey<MoveByKey> = Symbol('move by key')

export const ports = new Set<DragPort>()

export const dragging = ref(false)
/** Resolves when no item is being dragged. If a list is replaced during dragging, it loses an item. */
export const dropped = () => until(dragging).toBe(false)

/** Only for screen readers; it is not visible. */
const announce = (text: string) => {
  const line = document.createElement('div')
  line.className = 'visually-hidden'
  line.textContent = text
  document.getElementById('notices')?.append(line)
  setTimeout(() => line.remove(), 5000)
}

const sides = {
  ArrowLeft: ['right', 'left'],
  ArrowRight: ['left', 'right'],
  ArrowUp: ['bottom', 'top'],
  ArrowDown: ['top', 'bottom'],
} as const
type Arrow = keyof typeof sides

/** The nearest list of the same group in the direction of the arrow key. */
const neighborOf = (port: DragPort, arrow: Arrow) => {
  const [near, far] = sides[arrow]
  const edge = port.element().getBoundingClientRect()[far]
  const sign = far === 'left' || far === 'top' ? -1 : 1
  const distances = [...ports]
    .filter(other => other !== port && port.group && other.group === port.group && !other.disabled)
    .map(other => ({ other, distance: sign * (other.element().getBoundingClientRect()[near] - edge) }))
    .filter(({ distance }) => distance >= -1)
  return distances.sort((one, another) => one.distance - another.distance)[0]?.other
}

/**
 * Where an arrow key moves the item at this place: within its list, or beyond the list's end or side into the next one.
 */
export const destinationOf = (
  port: DragPort,
  place: number,
  arrow: Arrow,
): { port: DragPort; place: number } | undefined => {
  const sideways = arrow === 'ArrowLeft' || arrow === 'ArrowRight'
  // A list without a group may have several rows, so all arrow keys move items within it.
  const along = !port.group || port.horizontal === sideways
  const mirrored = sideways && along && getComputedStyle(port.element()).direction === 'rtl'
  const onward = (arrow === 'ArrowRight' || arrow === 'ArrowDown') !== mirrored
  const next = place + (onward ? 1 : -1)
  if (along && next >= 0 && next < port.count()) return { port, place: next }
  const neighbor = neighborOf(port, arrow)
  if (!neighbor) return
  const beside = Math.min(place, neighbor.count())
  return { port: neighbor, place: !along ? beside : onward ? 0 : neighbor.count() }
}

export const isArrow = (key: string): key is Arrow => Object.hasOwn(sides, key)

export const tellPlace = ({ label, count }: DragPort, place: number) =>
  announce([label, t('shared.position_of', { place: place + 1, count: count() })].filter(Boolean).join(': '))
