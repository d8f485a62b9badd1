import { nextTick } from 'vue'

/** Enter means the first match of what has been typed, not of what was listed before: it waits for the answer. */
export const useHeldEnter = (searchNow: (text: string) => void) => {
  /** What has been typed, until the options answer it. */
  let unanswered: string | undefined
  let held: KeyboardEvent | undefined
  const settle = () => void (unanswered = held = undefined)

  return {
    settle,
    typed(text: string) {
      settle()
      unanswered = text
    },
    /** The options for this text have come: an Enter that has waited for them is pressed now. */
    async answered(text: string) {
      if (text !== unanswered) return
      const enter = held
      settle()
      await nextTick()
      enter?.target?.dispatchEvent(new KeyboardEvent('keydown', enter))
    },
    /** To be told of each key before the control is. The arrows choose from what is listed. */
    hold(event: KeyboardEvent) {
      if (['ArrowUp', 'ArrowDown'].includes(event.key)) settle()
      if (event.key !== 'Enter' || event.isComposing || unanswered === undefined) return
      event.preventDefault()
      event.stopPropagation()
      held = event
      searchNow(unanswered)
    },
  }
}
