import { promiseTimeout } from '@vueuse/core'

const [pause, mostPauses] = [400, 25]

const lookOf = (content: HTMLElement) =>
  content.innerHTML + [...content.querySelectorAll('canvas')].map(canvas => canvas.toDataURL()).join()

/** Waits until nothing in the content loads or moves any more. Charts and figures do that when they appear. */
export const untilAtRest = async (content: HTMLElement) => {
  let before = lookOf(content)
  for (let pauses = 0; pauses < mostPauses; pauses++) {
    await promiseTimeout(pause)
    const now = lookOf(content)
    if (now === before && !content.querySelector('[aria-busy=true]')) return
    before = now
  }
}
