import { useEventListener } from '@vueuse/core'
import { computed, onBeforeUnmount, ref, shallowReactive, type ComponentPublicInstance } from 'vue'

/** Shorter lists are drawn completely, so that the browser's own search finds everything. */
const drawnAtOnce = 500
const rowsInPart = 100
const usualRow = 42

interface Part<Row> {
  /** The index of its first row. */
  from: number
  rows: Row[]
  /** Its height in pixels while it is not drawn. */
  room?: number
}

/**
 * Splits a long list into parts and draws only those near the visible area. Give the element of each part to `observe`,
 * and set its attribute `data-from` to `from`. Set `partible` to false if rows belong together, for example by a cell
 * that covers several of them.
 */
export const usePartsNearView = <Row>(rows: () => Row[], partible = () => true) => {
  const near = shallowReactive(new Set<number>())
  const heights = new Map<number, number>()
  const printing = ref(false)
  useEventListener(window, 'beforeprint', () => (printing.value = true))
  useEventListener(window, 'afterprint', () => (printing.value = false))

  const parts = computed((): Part<Row>[] => {
    const all = rows()
    if (all.length <= drawnAtOnce || printing.value || !partible()) return [{ from: 0, rows: all }]
    return Array.from({ length: Math.ceil(all.length / rowsInPart) }, (_, place) => {
      const from = place * rowsInPart
      const own = all.slice(from, from + rowsInPart)
      return near.has(from)
        ? { from, rows: own }
        : { from, rows: own, room: heights.get(from) ?? own.length * usualRow }
    })
  })

  const notice = (entries: IntersectionObserverEntry[]) => {
    for (const { target, isIntersecting, boundingClientRect } of entries) {
      const from = Number((target as HTMLElement).dataset.from)
      if (isIntersecting) near.add(from)
      else if (near.delete(from)) heights.set(from, boundingClientRect.height)
    }
  }
  let observer: IntersectionObserver | undefined
  const observe = (element: Element | ComponentPublicInstance | null) => {
    if (!(element instanceof Element) || rows().length <= drawnAtOnce) return
    observer ??= new IntersectionObserver(notice, { rootMargin: '1000px' })
    observer.observe(element)
  }
  onBeforeUnmount(() => observer?.disconnect())

  return { parts, observe }
}
