import { until, useEventListener } from '@vueuse/core'
import { inject, onScopeDispose, provide, shallowRef, type InjectionKey } from 'vue'
import { t } from './i18n'
import { agreed } from './stores/dialogs'

interface Work {
  isUnsaved(): boolean
  isSending(): boolean
  giveUp(): void
}

const everywhere = new Set<Work>()
/** The surroundings of a form, from the form itself up to the whole page. */
const framesKey: InjectionKey<Set<Work>[]> = Symbol('unsaved')
/** Events of the user. They are caught before they reach the page, so its values are still unchanged. */
const gestures: ('pointerdown' | 'keydown' | 'input')[] = ['pointerdown', 'keydown', 'input']

const unsavedOf = (works: Iterable<Work>) => [...works].filter(work => work.isUnsaved())

let movingOn = false
/**
 * After a new record was saved, its form continues at the record's own address. Nothing is lost, so there is no
 * question.
 */
export const moveOn = async (navigate: () => Promise<unknown>) => {
  movingOn = true
  await navigate().finally(() => (movingOn = false))
}
export const isMovingOn = () => movingOn

export const isAnythingUnsaved = () => unsavedOf(everywhere).length > 0

/** While something is being saved, leaving the page waits for the answer. */
const answered = async (works: Set<Work>) => {
  const isSending = () => [...works].some(work => work.isSending())
  if (isSending()) await until(isSending).toBe(false)
}

/** Whether the user may leave the page. */
export const mayLeavePage = async () => {
  if (movingOn) return true
  await answered(everywhere)
  return mayLeave()
}

/** Resolves with true if nothing is unsaved, or if the user agrees to lose it. */
export const mayLeave = async (works: Iterable<Work> = everywhere) => {
  const unsaved = unsavedOf(works)
  if (!unsaved.length) return true
  const discarded = await agreed({
    type: 'warning',
    translatable: true,
    title: 'shared.unsaved_changes',
    content: 'shared.discard_changes_question',
    positiveText: t('shared.discard_changes'),
    negativeText: t('shared.keep_editing'),
  })
  // One question is enough, even if the way out includes a redirect or the form takes a moment to disappear.
  if (discarded) for (const work of unsaved) work.giveUp()
  return discarded
}

/**
 * A form or page uses it to report unsaved changes. Its dialog, the router and the browser then ask before they close
 * it. Call the returned function before closing something yourself; it includes all forms inside. `discarded` runs when the
 * user agrees to lose the changes.
 */
export const useUnsaved = (
  changed: () => boolean = () => false,
  isSending: () => boolean = () => false,
  discarded: () => void = () => {},
) => {
  let givenUp = false
  useEventListener(document, gestures, () => (givenUp &&= changed()), true)
  const giveUp = () => {
    givenUp = true
    discarded()
  }
  const work: Work = { isUnsaved: () => !givenUp && changed(), isSending, giveUp }

  const around = inject(framesKey, [everywhere])
  const inside = new Set<Work>()
  provide(framesKey, [inside, ...around])
  for (const frame of [inside, ...around]) frame.add(work)
  onScopeDispose(() => around.forEach(frame => frame.delete(work)))

  useEventListener(window, 'beforeunload', event => work.isUnsaved() && event.preventDefault())
  return async ({ waits = false } = {}) => {
    if (waits) await answered(inside)
    return mayLeave(inside)
  }
}

/** An empty field counts like a missing one. A file is compared by its name and size. */
const textOf = (values: unknown) =>
  JSON.stringify(values ?? null, (_key, value) => {
    if (value instanceof Blob) return [value.size, value.type, (value as Partial<File>).name]
    return value === '' ? null : value
  })

export const isSameWork = (before: unknown, now: unknown) => textOf(before) === textOf(now)

/**
 * The same for values that can be compared. Values that a form sets itself before the user does anything do not count
 * as changes. `sent` returns the values in the form in which they are sent; they are remembered too.
 */
export const useUnsavedValues = <Values>(
  values: () => Values,
  sent: () => object | undefined = () => undefined,
  discarded?: () => void,
) => {
  interface Look {
    work: string
    sent: string
  }
  const look = (): Look => ({ work: textOf(values()), sent: textOf(sent()) })
  /**
   * What the user's first gesture has found, and the first one since the values were last sent. What a page shows can depend
   * on `isChanged`, so it is replaced when that should be drawn anew. A gesture only fills it: drawing now would put the old
   * text back before the field has read the new one.
   */
  const found = shallowRef<{ first?: Look; sinceSent?: Look }>({})
  const find = () => {
    const { first, sinceSent } = found.value
    if (first && sinceSent) return
    const now = look()
    Object.assign(found.value, { first: first ?? now, sinceSent: sinceSent ?? now })
  }
  useEventListener(document, gestures, find, true)
  /** Whether the user has changed anything, or this one value. */
  const isChanged = (name?: keyof Values) => {
    // Read also as long as nothing is found, so that what depends on it follows the first change.
    const now = textOf(name === undefined ? values() : values()[name])
    const { first } = found.value
    return Boolean(first) && now !== (name === undefined ? first!.work : textOf(JSON.parse(first!.work)[name]))
  }
  const mayClose = useUnsaved(() => isChanged(), undefined, discarded)
  const countAs = (look?: Look) => void (found.value = { first: look, sinceSent: look })
  /** Call it when everything is saved, or when other values are shown. */
  const forgetChanges = () => countAs()
  /** Call it when the values are being sent. They count as unsaved until the answer arrives. */
  const send = () => void (found.value.sinceSent = undefined)
  /** Call it when the sent values are saved. Later changes still count as unsaved. */
  const countSentAsSaved = () => countAs(found.value.sinceSent)
  /** Call it when the present values are saved. Every later difference is a change by the user. */
  const countAsSaved = () => countAs(look())
  /**
   * The values that would have been sent before the user changed anything. Undefined if he has not touched the page.
   */
  const sentBefore = (): Record<string, unknown> | undefined => found.value.first && JSON.parse(found.value.first.sent)
  return { isChanged, mayClose, forgetChanges, send, countSentAsSaved, countAsSaved, sentBefore }
}
