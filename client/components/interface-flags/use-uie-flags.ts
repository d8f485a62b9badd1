import { onMounted, ref } from 'vue'
import { safeJsonParse } from '@contract/values'
import { useSettingsStore } from '@/core/stores/settings'

export type FlagKind = 'hidden' | 'required'
/** Marks by flag key; a mark that is off is absent. */
export type InterfaceFlags = Record<string, Partial<Record<FlagKind, true>>>

const setting = 'shared.interface_flags'

/** Shared by the whole client. */
const uieMode = ref(false)
const uieChanged = ref(false)
const uieFlags = ref<InterfaceFlags>({})
let saving = false

/** A list of keys hides each of them. A text that is not JSON gives nothing. */
const readFlags = (value: unknown): InterfaceFlags | undefined => {
  const read = typeof value === 'string' ? safeJsonParse(value, false) : (value ?? {})
  if (Array.isArray(read)) return Object.fromEntries(read.map(flag => [flag, { hidden: true }]))
  return read && typeof read === 'object' ? JSON.parse(JSON.stringify(read)) : undefined
}

/** Marks that are not saved yet stay: other components may appear while the interface is edited. */
const load = () => {
  if (!uieChanged.value) uieFlags.value = readFlags(useSettingsStore().find(setting)?.value) ?? uieFlags.value
}

/** The marks count as saved only once the server has them. What is changed meanwhile waits for the next save. */
const save = async () => {
  const store = useSettingsStore()
  const entry = store.find(setting)
  if (!entry || saving) return
  saving = true
  const sent = JSON.stringify(uieFlags.value)
  try {
    const { cast: _cast, ...row } = entry
    await store.storeOrUpdateSetting({ ...row, value: JSON.parse(sent) }, entry.attachable)
    if (JSON.stringify(uieFlags.value) === sent) uieChanged.value = false
  } catch {
    // The failure has been shown; leaving the mode again saves again.
  } finally {
    saving = false
  }
}

const uieFlagged = (flag?: string, kind: FlagKind = 'hidden') => Boolean(flag && uieFlags.value[flag]?.[kind])

const uieFlagsChanged = (flag?: string, kind: FlagKind = 'hidden') => {
  if (!flag) return
  const { [kind]: marked, ...others } = uieFlags.value[flag] ?? {}
  const marks = marked ? others : { ...others, [kind]: true }
  const { [flag]: _, ...rest } = uieFlags.value
  uieFlags.value = Object.keys(marks).length ? { ...rest, [flag]: marks } : rest
  uieChanged.value = true
}

const uieToggleMode = async () => {
  uieMode.value = !uieMode.value
  if (!uieMode.value && uieChanged.value) await save()
}

/** Which parts of the interface the tenant has hidden or made required, and the mode in which it marks them. */
export const useUieFlags = () => {
  onMounted(load)
  return { uieMode, uieChanged, uieFlags, uieFlagged, uieFlagsChanged, uieToggleMode }
}

export const uieState = { uieMode, uieFlagged, uieFlagsChanged }
