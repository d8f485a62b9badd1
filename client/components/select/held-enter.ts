import { nextTick } from 'vue'
import { isTextField } from '@/core/helpers/text-field'

/** Keys that were pressed after a held Enter. There is only one keyboard, so all pickers share them. */
const later: KeyboardEvent[] = []
let isHeld = false
let isPressing = false

const isShortcut = ({ ctrlKey, metaKey }: KeyboardEvent) => ctrlKey || metaKey

/** What is typed, and the shortcuts for saving. */
const waits = (event: KeyboardEvent) =>
  isShortcut(event)
    ? ['Enter', 'NumpadEnter', 'KeyS'].includes(event.code)
    : [...event.key].length === 1 || ['Enter', 'Tab', 'Backspace'].includes(event.key)

// Listens from the beginning, and so before any page, which may have shortcuts of its own.
addEventListener(
  'keydown',
  event => {
    if (!(isHeld || isPressing) || !event.isTrusted || event.altKey || !waits(event)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    later.push(event)
  },
  true,
)

const focusNext = (by: number) => {
  const stops = [...document.querySelectorAll<HTMLElement>('input, textarea, button, a[href], [tabindex]')]
  const now = document.activeElement as HTMLElement
  const isOpen = (stop: HTMLElement) =>
    stop.tabIndex >= 0 && !stop.matches(':disabled') && stop.getClientRects().length > 0
  // The input of a picker is no stop itself.
  const open = stops.filter(stop => stop === now || isOpen(stop))
  const next = open[open.indexOf(now) + by]
  next?.focus()
  if (next instanceof HTMLInputElement) next.select()
}

/** Does what the browser would have done at this key. */
const press = (event: KeyboardEvent) => {
  const target = document.activeElement as HTMLElement
  const takesText = isTextField(target) || target.isContentEditable
  if (event.key === ' ' && !takesText) return target.click()
  if (!target.dispatchEvent(new KeyboardEvent('keydown', event)) || isShortcut(event)) return
  if (event.key === 'Tab') return focusNext(event.shiftKey ? -1 : 1)
  // Otherwise the browser would edit the field before.
  if (!takesText) return
  if (event.key === 'Backspace') document.execCommand('delete')
  else if (event.key !== 'Enter') document.execCommand('insertText', false, event.key)
  else if (!(target instanceof HTMLInputElement)) document.execCommand('insertText', false, '\n')
}

/** One of the keys can be an Enter that is held again. The rest then waits for that one. */
const pressLater = async () => {
  isPressing = true
  while (later.length && !isHeld) {
    // The page follows each key before the next one comes.
    await new Promise(done => setTimeout(done))
    press(later.shift()!)
  }
  isPressing = false
}

/**
 * Enter chooses the first result for the typed text, not one of the entries listed before. So it waits for the answer, and
 * with it all that is typed meanwhile, since it is meant for the next field.
 */
export const useHeldEnter = (searchNow: (text: string) => void) => {
  /** The typed text for which there are no options yet. */
  let unanswered: string | undefined
  let held: KeyboardEvent | undefined
  /** Call it when no answer will come. */
  const giveUp = () => {
    if (!held) return
    held = undefined
    isHeld = false
    later.length = 0
  }
  const forget = () => {
    giveUp()
    unanswered = undefined
  }

  return {
    forget,
    giveUp,
    typed(text: string) {
      forget()
      unanswered = text
    },
    /**
     * Called when the options for this text have arrived. If Enter was pressed in the meantime, it takes effect now. If
     * nothing was found, what was typed after it has no place to go.
     */
    async answered(text: string, isFound: boolean) {
      if (text !== unanswered) return
      const enter = held
      unanswered = held = undefined
      if (!enter) return
      await nextTick()
      enter.target?.dispatchEvent(new KeyboardEvent('keydown', enter))
      isHeld = false
      if (!isFound) later.length = 0
      await pressLater()
    },
    /** Call it for each key before the control gets it. The arrow keys choose from the visible list. */
    hold(event: KeyboardEvent) {
      if (['ArrowUp', 'ArrowDown'].includes(event.key)) forget()
      if (event.key !== 'Enter' || event.isComposing || unanswered === undefined) return
      event.preventDefault()
      event.stopPropagation()
      held = event
      isHeld = true
      searchNow(unanswered)
    },
  }
}
