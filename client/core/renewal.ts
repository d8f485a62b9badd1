import { promiseTimeout, until, useDocumentVisibility } from '@vueuse/core'
import { getCurrentScope, onScopeDispose, ref, watch } from 'vue'

const sign = 'qv_changed'

/** Counts what this browser has changed on the server, in any tab: whatever was read before the latest may be out of date. */
export const changes = ref(0)

export const tellChange = () => {
  changes.value++
  // The other tabs hear of it.
  localStorage.setItem(sign, `${Date.now()} ${changes.value}`)
}

addEventListener('storage', ({ key }) => key === sign && changes.value++)

/** Of several changes at once, as a save and what follows from it, the last is waited for. */
const pause = 50

/**
 * After each change, whoever has made it, the caller's scope reads anew what it shows. A tab that nobody looks at waits
 * until somebody does.
 */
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
      // Nobody has asked for it, so that nobody needs to hear that it has failed.
      if (!left) await (async () => renew())().catch(() => {})
    }
    running = false
  })
}
