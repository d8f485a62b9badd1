import { promiseTimeout, until, useDocumentVisibility } from '@vueuse/core'
import { getCurrentScope, onScopeDispose, ref, watch } from 'vue'
import { locale } from './i18n'

const sign = 'qv_changed'

/**
 * Counts the changes that this browser has made on the server, in any tab. Data that were read before the latest change
 * may be outdated.
 */
export const changes = ref(0)

export const tellChange = () => {
  changes.value++
  // The other tabs receive this through the browser's storage.
  localStorage.setItem(sign, `${Date.now()} ${changes.value}`)
}

addEventListener('storage', ({ key }) => key === sign && changes.value++)

/** Names come from the server in the chosen language. */
watch(locale, () => changes.value++)

/**
 * If there are several changes within this time, such as a save and its effects, data are read only after the last one.
 */
const pause = 50

/** Reads the caller's data again after each change, whoever made it. A hidden tab waits until it is visible. */
export const useRenewal = (renew: () => unknown) => {
  const visibility = useDocumentVisibility()
  let known = changes.value
  let running = false
  let left = false
  if (getCurrentScope()) onScopeDispose(() => (left = true))

  watch(changes, async () => {
    if (running) return
    running = true
    while (known !== changes.value && !left) {
      await until(visibility).toBe('visible')
      known = changes.value
      await promiseTimeout(pause)
      // The user has not asked for this update, so he gets no message if it fails.
      if (!left) await (async () => renew())().catch(() => {})
    }
    running = false
  })
}
