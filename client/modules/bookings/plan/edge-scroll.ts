const border = 40
const pace = 12
/** If the pointer only passes the edge, nothing scrolls. */
const pause = 400

const stepAt = (at: number, low: number, high: number) => {
  if (at < low || at > high) return undefined
  return at < low + border ? -pace : at > high - border ? pace : 0
}

/** Call it at each frame while dragging. It scrolls when the pointer has rested at an edge. */
export const edgeScroll = (scroller: HTMLElement) => {
  let since: number | undefined
  return ({ clientX, clientY }: PointerEvent) => {
    const { left, right, top, bottom } = scroller.getBoundingClientRect()
    const across = stepAt(clientX, left, right)
    const down = stepAt(clientY, top, bottom)
    const atEdge = across !== undefined && down !== undefined && Boolean(across || down)
    since = atEdge ? (since ?? performance.now()) : undefined
    if (since !== undefined && performance.now() - since > pause) scroller.scrollBy(across!, down!)
  }
}
