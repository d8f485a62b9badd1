import { isTextField } from '@/core/helpers/text-field'

// The characters of a code. A scanner types them like a keyboard, only faster, and ends with Enter.

const counted = /^[\w,-]$/
const [fewest, msEach, pause, enterWithin] = [6, 30, 100, 60]

type Restore = () => void

const keepers = new Set<() => Restore>()

/**
 * Protects a value from the characters that a scanner types. `keep` is called at the first character and returns a
 * function that restores the value.
 */
export const keptFromScans = (keep: () => Restore) => {
  keepers.add(keep)
  return () => void keepers.delete(keep)
}

/**
 * Sets the value through the browser's own setter and fires an event, since Vue would not notice the change otherwise.
 */
const keepFocusedField = (): Restore => {
  const field = document.activeElement
  if (!isTextField(field)) return () => {}
  const { value, selectionStart: at } = field
  return () => {
    const { set } = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')!
    set!.call(field, value)
    field.dispatchEvent(new Event('input', { bubbles: true }))
    if (at !== null) field.setSelectionRange(at, at)
  }
}

/**
 * Calls `scanned` with each scanned code, wherever the focus is, and removes the code from the focused field. Returns a
 * function that stops this.
 */
export const listenForScans = (scanned: (code: string) => void) => {
  let code = ''
  let [first, last] = [0, 0]
  let restores: Restore[] = []
  let timer: ReturnType<typeof setTimeout> | undefined

  const isScan = () => code.length >= fewest && last - first <= msEach * code.length

  const end = () => {
    const found = isScan() ? code : undefined
    code = ''
    if (!found) return
    restores.forEach(restore => restore())
    scanned(found)
  }

  const hear = (event: KeyboardEvent) => {
    const { key, timeStamp, ctrlKey, metaKey, altKey } = event
    // Stops the Enter of the scanner. Otherwise it would press the focused button, for example the one that confirms
    // the sale.
    if (key === 'Enter' && isScan() && timeStamp - last <= enterWithin) {
      event.preventDefault()
      return event.stopImmediatePropagation()
    }
    if (!counted.test(key) || ctrlKey || metaKey || altKey) return
    if (!code) {
      first = timeStamp
      restores = [keepFocusedField(), ...[...keepers].map(keep => keep())]
    }
    code += key
    last = timeStamp
    clearTimeout(timer)
    timer = setTimeout(end, pause)
  }

  window.addEventListener('keydown', hear, true)
  return () => {
    window.removeEventListener('keydown', hear, true)
    clearTimeout(timer)
  }
}
