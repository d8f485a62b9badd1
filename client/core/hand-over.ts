import { ref, type Ref } from 'vue'
import type { RouteLocationRaw, Router } from 'vue-router'
import { copyOf } from './helpers/copy'

/**
 * What a screen prepares for the next new document of an app: it opens that document's page with it, and the form there
 * takes it, once. The store keeps it meanwhile; `none` stands for nothing.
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
      // A page that turns the member away takes nothing, and then nothing may wait for its next opening.
      const stop = router.afterEach(() => {
        if (router.currentRoute.value.name === name) return
        if (slot.value === held) clear()
        stop()
      })
      return router.push(page)
    },
  }
}
