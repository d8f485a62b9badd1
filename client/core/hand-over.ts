import { ref, type Ref } from 'vue'
import type { RouteLocationRaw, Router } from 'vue-router'
import { copyOf } from './helpers/copy'

/**
 * Passes the prepared values of a new document from one screen to another. The first screen opens the document's page
 * with them, and the form there takes them once. Meanwhile they are in the store. `none` is the value for "nothing".
 */
export const handOver = <Prefill extends object, None>(none: None) => {
  const slot = ref(none) as Ref<Prefill | None>
  const clear = () => (slot.value = none)

  return {
    slot,
    take() {
      const given = slot.value
      clear()
      return given
    },
    open(router: Router, prefill: Prefill, page: RouteLocationRaw) {
      slot.value = copyOf(prefill)
      const held = slot.value
      const { name } = router.resolve(page)
      // If the member is not allowed to open the page, the values are deleted. Otherwise they would appear when the
      // page is opened later.
      const stop = router.afterEach(() => {
        if (router.currentRoute.value.name === name) return
        if (slot.value === held) clear()
        stop()
      })
      return router.push(page)
    },
  }
}
