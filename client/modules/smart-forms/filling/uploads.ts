import { computed, inject, onUnmounted, provide, reactive, watch, watchEffect, type InjectionKey } from 'vue'

type State = 'running' | 'failed' | undefined

const key: InjectionKey<Map<string, State>> = Symbol('uploads of a form')

/** Tells the form around a field that a file is still on its way, or did not arrive. */
export const tellUploads = (field: string, state: () => State) => {
  const states = inject(key, undefined)
  watchEffect(() => states?.set(field, state()))
  onUnmounted(() => states?.delete(field))
}

/** The files of a form that are not stored yet. */
export const useUploads = () => {
  const states = reactive(new Map<string, State>())
  provide(key, states)
  const running = computed(() => [...states.values()].includes('running'))
  return {
    running,
    failed: computed(() => [...states.values()].includes('failed')),
    /** Resolves when no file is on its way any more. */
    async arrived() {
      while (running.value) await new Promise<void>(done => watch(running, () => done(), { once: true }))
    },
  }
}
