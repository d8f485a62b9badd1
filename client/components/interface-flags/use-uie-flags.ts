import { defineStore, storeToRefs } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { safeJsonParse } from '@contract/values'
import { useSettingsStore } from '@/core/stores/settings'

type FlagKind = 'hidden' | 'required'
/** The marks by the key of their block. A mark that is off is not in the object. */
export type InterfaceFlags = Record<string, Partial<Record<FlagKind, true>>>

/** A plain list of keys means that all these blocks are hidden. Undefined if the text is not JSON. */
const readFlags = (value: unknown): InterfaceFlags | undefined => {
  const read = typeof value === 'string' ? safeJsonParse(value, false) : (value ?? {})
  if (Array.isArray(read)) return Object.fromEntries(read.map(flag => [flag, { hidden: true }]))
  return read && typeof read === 'object' ? read : undefined
}

const useFlagsStore = defineStore('interface-flags', () => {
  const settings = useSettingsStore()
  const setting = () => settings.find('shared.interface_flags')
  const stored = computed<InterfaceFlags>(former => readFlags(setting()?.value) ?? former ?? {})
  /** The changed marks, until they are saved. */
  const draft = shallowRef<InterfaceFlags>()

  const uieMode = ref(false)
  const uieChanged = computed(() => draft.value !== undefined)
  const uieFlags = computed(() => draft.value ?? stored.value)

  const uieFlagged = (flag?: string, kind: FlagKind = 'hidden') => Boolean(flag && uieFlags.value[flag]?.[kind])

  const uieFlagsChanged = (flag?: string, kind: FlagKind = 'hidden') => {
    if (!flag) return
    const { [flag]: { [kind]: marked, ...others } = {}, ...rest } = uieFlags.value
    const marks = marked ? others : { ...others, [kind]: true }
    draft.value = Object.keys(marks).length ? { ...rest, [flag]: marks } : rest
  }

  const uieToggleMode = async () => {
    uieMode.value = !uieMode.value
    const [entry, value] = [setting(), draft.value]
    if (uieMode.value || !entry || !value) return
    const { cast: _cast, ...row } = entry
    try {
      await settings.storeOrUpdateSetting({ ...row, value }, entry.attachable)
      if (draft.value === value) draft.value = undefined
    } catch {
      // The error has already been shown. Leaving the editing mode again saves again.
    }
  }

  const $reset = () => {
    uieMode.value = false
    draft.value = undefined
  }

  return { uieMode, uieChanged, uieFlags, uieFlagged, uieFlagsChanged, uieToggleMode, $reset }
})

/** Which parts of the interface the tenant has hidden or made required, and the mode for editing that. */
export const useUieFlags = () => {
  const store = useFlagsStore()
  const { uieFlagged, uieFlagsChanged, uieToggleMode } = store
  return { ...storeToRefs(store), uieFlagged, uieFlagsChanged, uieToggleMode }
}
