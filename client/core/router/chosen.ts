import { hasInjectionContext, inject, ref, watch, type InjectionKey, type Ref } from 'vue'
import { copyOf } from '../helpers/copy'

/** Given by what lies over the page, as a dialog: what is chosen there goes with it. */
export const overPageKey: InjectionKey<true> = Symbol('over the page')

const place = 'chosen'

/** What the entry held as the page was opened. Each is taken once: what opens later, as another tab, begins anew. */
let found: { entry: unknown; values: Record<string, any> } | undefined
addEventListener('popstate', () => (found = undefined))
const take = (entry: unknown, key: string) => {
  if (!found || found.entry !== entry) found = { entry, values: { ...history.state?.[place] } }
  const { [key]: value } = found.values
  delete found.values[key]
  return value
}

/**
 * What somebody has chosen on a page, as its tab. It lives in the page's entry of the browser's history, and so is there
 * again after a reload and on the way back; a new visit begins with the `usual` value.
 */
export const useChosen = <Value>(name: string, usual: Value): Ref<Value> => {
  const value = ref(copyOf(usual)) as Ref<Value>
  if (hasInjectionContext() && inject(overPageKey, false)) return value

  const key = `${location.pathname} ${name}`
  const entry = history.state?.position
  const keep = (now: Value) => {
    // As soon as a way to another page begins, the browser may stand on its entry.
    if (history.state?.position !== entry) return
    history.replaceState({ ...history.state, [place]: { ...history.state?.[place], [key]: copyOf(now) } }, '')
  }
  const kept = take(entry, key)
  if (kept !== undefined) value.value = kept
  else if (key in (history.state?.[place] ?? {})) keep(value.value)
  watch(value, keep, { deep: true })
  return value
}
