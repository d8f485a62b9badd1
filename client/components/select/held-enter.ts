import { nextTick } from 'vue'

/**
 * Enter chooses the first result for the typed text, not one of the entries listed before. So it waits for the answer.
 */
export const useHeldEnter = (searchNow: (text: string) => void) => {
  /** The typed text for which there are no options yet. */
  let unanswered: string | undefined
  let held: KeyboardEvent | undefined
  const settle = () => void (unanswered = held = undefined)

  return {
    settle,
    typed(text: string) {
      settle()
      unanswered = text
    },
    /**
     * Called when the options for this text have arrived. If Enter was pressed in the meantime, it takes effect now.
     */
    async answered(text: string) {
      if (text !== unanswered) return
      const enter = held
      settle()
      await nextTick()
      enter?.target?.dispatchEvent(new KeyboardEvent('keydown', enter))
    },
    /** Call it for each key before the control gets it. The arrow keys choose from the visible list. */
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
