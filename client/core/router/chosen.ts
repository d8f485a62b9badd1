import { hasInjectionContext, inject, ref, watch, type InjectionKey, type Ref } from 'vue'
import { copyOf } from '../helpers/copy'

/** Provided by anything that lies over the page, such as a dialog. Choices inside it are forgotten when it closes. */
export const overPageKey: InjectionKey<true> = Symbol('over the page')

const place = 'chosen'

/**
 * The choices that the history entry contained when the page was opened. Each is used once, so a tab that is opened
 * later begins with its default.
 */
let found: { entry: unknown; values: Record<string, any> } | undefined
addEventListener('popstate', () => (found = undefined))
const take = (entry: unknown, key: string) => {
  if (!found || found.entry !== entry) found = { entry, values: { ...history.state?.[place] } }
  const { [key]: value } = found.values
  delete found.values[key]
  return value
}

/**
 * What somebody has chosen on a page, such as a tab. It is stored in the page's entry of the browser's history. So it
 * is still there after a reload and after going back. A new visit begins with the `usual` value.
 */
export const useChosen = <Value>(name: string, usual: Value): Ref<Value> => {
  const value = ref(copyOf(usual)) as Ref<Value>
  if (hasInjectionContext() && inject(overPageKey, false)) return value

  const key = `${location.pathname} ${name}`
  const entry = history.state?.position
  const keep = (now: Value) => {
    // When the user is leaving, the browser may already be at the next page's entry.
    if (history.state?.position !== entry) return
    history.replaceState({ ...history.state, [place]: { ...history.state?.[place], [key]: copyOf(now) } }, '')
  }
  const kept = take(entry, key)
  if (kept !== undefined) value.value = kept
  else if (key in (history.state?.[place] ?? {})) keep(value.value)
  watch(value, keep, { deep: true })
  return value
}
