import { useTimeoutFn } from '@vueuse/core'
import { onScopeDispose, ref } from 'vue'
import { useHeldEnter } from './held-enter'

const pause = 500

/**
 * How every picker searches: when the user pauses, with one request at a time, so that no late answer replaces a newer
 * one, and Enter waits for the results of what is typed. `find` resolves undefined if the same list is just being
 * loaded for another component. It is then asked again.
 */
export const useTypedSearch = <Row>(
  find: (text: string) => Promise<Row[] | undefined>,
  take: (found: Row[]) => void,
) => {
  const loading = ref(false)
  let wanted: string | undefined
  let gone = false
  onScopeDispose(() => {
    gone = true
    enter.forget()
  })

  const answerTo = async (text: string) => {
    for (let attempt = 0; attempt < 50 && !gone && wanted === undefined; attempt++) {
      const found = await find(text)
      if (found) return found
      await new Promise(resolve => setTimeout(resolve, 200))
    }
  }

  /** If several texts are typed during a request, only the last one is searched next. Resolves with its own results. */
  const search = async (text = '') => {
    wanted = text
    if (loading.value) return
    loading.value = true
    let own: Row[] | undefined
    try {
      while (wanted !== undefined && !gone) {
        const next: string = wanted
        wanted = undefined
        const found = await answerTo(next)
        if (found) take(found)
        if (found) void enter.answered(next, found.length > 0)
        if (next === text) own = found
      }
      return own
    } finally {
      loading.value = false
      enter.giveUp()
    }
  }

  /** An error has already been shown. The options stay as they were. */
  const quietly = (work: Promise<unknown> | void) => void work?.catch(() => {})
  const typingPause = useTimeoutFn((text: string) => quietly(search(text)), pause, { immediate: false })
  const enter = useHeldEnter(text => {
    typingPause.stop()
    quietly(search(text))
  })

  return {
    loading,
    search,
    quietly,
    type(text: string) {
      enter.typed(text)
      typingPause.start(text)
    },
    /** What was typed does not matter any more, as when the list has closed. */
    forget: enter.forget,
    hold: enter.hold,
  }
}
