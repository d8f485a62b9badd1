import { isTextField } from './text-field'

// Scanners type like keyboards, only faster, and end with Enter.

const counted = /^[\w,-]$/
const [fewest, msEach, pause, enterWithin] = [6, 30, 100, 60]

type Restore = () => void

const keepers = new Set<() => Restore>()

/** Keeps something as it is while a scan types: it tells at its first character how to bring that back. */
export const keptFromScans = (keep: () => Restore) => {
  keepers.add(keep)
  return () => void keepers.delete(keep)
}

/** A field listens to its own events only, so its value is set as a person's typing would set it. */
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

/** Hears scans wherever the focus is, until the returned function is called. What they have typed is taken back. */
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
    // It would press whatever has the focus: the item that was just picked, or the sale's confirmation.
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
