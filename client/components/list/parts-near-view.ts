import { useEventListener } from '@vueuse/core'
import { computed, onBeforeUnmount, ref, shallowReactive, type ComponentPublicInstance } from 'vue'

/** Fewer are drawn at once, so that the browser's own search finds them all. */
const drawnAtOnce = 500
const rowsInPart = 100
const usualRow = 42

interface Part<Row> {
  /** The place of its first row among all. */
  from: number
  rows: Row[]
  /** Pixels that it takes up while it is not drawn. */
  room?: number
}

/**
 * The rows of a long list in parts, of which only those near the view are drawn. The element of a part is handed to
 * `observe`, and bears its `from` as `data-from`. Rows that hang together, as by a cell over several of them, are not `partible`.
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
