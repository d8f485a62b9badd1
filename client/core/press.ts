import { ref } from 'vue'

/** Milliseconds in which a second tap is meant for the button that has just been pressed. */
const sameTap = 2000

/**
 * For a button in whose place its opposite appears, such as checking in and out. While a request is under way, and shortly
 * after it, a further tap would undo the first one, so it does not count. If the work fails, it can be tried again at
 * once.
 */
export const usePress = () => {
  const busy = ref(false)
  const press = async (work: () => Promise<unknown>) => {
    if (busy.value) return
    busy.value = true
    try {
      await work()
      setTimeout(() => (busy.value = false), sameTap)
    } catch {
      // The error has already been shown.
      busy.value = false
    }
  }
  return { busy, press }
}
