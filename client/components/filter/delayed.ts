import { useTimeoutFn } from '@vueuse/core'
import { inject, onScopeDispose, ref, watch, type InjectionKey, type Ref } from 'vue'

export interface HeldChange {
  release(): void
  drop(): void
}

/** The controls of a panel that may have changes which are not written yet. */
export const heldChanges: InjectionKey<Set<HeldChange>> = Symbol('held changes')

/**
 * The value that a control shows. It is written after a pause, or immediately when the panel is applied by its button.
 * A value that changes from outside is shown but not written back.
 */
export const useDelayed = <T>(given: () => T, write: (value: T) => void, pause: number) => {
  const shown = ref(given()) as Ref<T>
  const timer = useTimeoutFn(() => write(shown.value), pause, { immediate: false })
  const release = () => {
    if (!timer.isPending.value) return
    timer.stop()
    write(shown.value)
  }
  const drop = () => {
    timer.stop()
    shown.value = given()
  }
  const change = (value: T) => {
    shown.value = value
    timer.start()
  }
  watch(given, drop)

  const control = { shown, change, release, drop }
  const held = inject(heldChanges, undefined)
  held?.add(control)
  onScopeDispose(() => held?.delete(control))
  return control
}
