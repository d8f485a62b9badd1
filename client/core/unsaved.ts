import { until, useEventListener } from '@vueuse/core'
import { inject, onScopeDispose, provide, type InjectionKey } from 'vue'
import { t } from './i18n'
import { agreed } from './stores/dialogs'

interface Work {
  isUnsaved(): boolean
  isSending(): boolean
  giveUp(): void
}

const everywhere = new Set<Work>()
/** What a piece of work stands in, from its own form to the whole page. */
const framesKey: InjectionKey<Set<Work>[]> = Symbol('unsaved')
/** A person does something: before it reaches the page, everything is still as he found it. */
const gestures: ('pointerdown' | 'keydown' | 'input')[] = ['pointerdown', 'keydown', 'input']

const unsavedOf = (works: Iterable<Work>) => [...works].filter(work => work.isUnsaved())

let movingOn = false
/** A record that was new goes on under its own address: nothing is left behind, so nobody is asked. */
export const moveOn = async (navigate: () => Promise<unknown>) => {
  movingOn = true
  await navigate().finally(() => (movingOn = false))
}

export const isAnythingUnsaved = () => unsavedOf(everywhere).length > 0

/** What is on its way to the server may be saved or not: whoever leaves meanwhile waits for the answer. */
const answered = async (works: Set<Work>) => {
  const isSending = () => [...works].some(work => work.isSending())
  if (isSending()) await until(isSending).toBe(false)
}

/** Whether the page may be left for another one. */
export const mayLeavePage = async () => {
  if (movingOn) return true
  await answered(everywhere)
  return mayLeave()
}

/** Resolves whether what has been typed may go: nothing has, or the person says so. */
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
  // One answer is enough, also when the way out leads over a redirect or the form takes a moment to fade.
  if (discarded) for (const work of unsaved) work.giveUp()
  return discarded
}

/**
 * A form or a page says here whether a person has changed something. Its dialog, the router and the browser then ask
 * before they leave. What this answers asks for whatever closes by itself, with all the forms that stand inside it.
 */
export const useUnsaved = (changed: () => boolean = () => false, isSending: () => boolean = () => false) => {
  let givenUp = false
  useEventListener(document, gestures, () => (givenUp &&= changed()), true)
  const work: Work = { isUnsaved: () => !givenUp && changed(), isSending, giveUp: () => (givenUp = true) }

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

/** An emptied field is as good as one that was never filled. A file is known by its name and size. */
const textOf = (values: unknown) =>
  JSON.stringify(values ?? null, (_key, value) => {
    if (value instanceof Blob) return [value.size, value.type, (value as Partial<File>).name]
    return value === '' ? null : value
  })

export const isSameWork = (before: unknown, now: unknown) => textOf(before) === textOf(now)

/**
 * The same for values that are compared: what a form fills in by itself, before anybody touches it, is nobody's work.
 * Where they are sent in another form, that is kept too.
 */
export const useUnsavedValues = <Values>(values: () => Values, sent: () => object | undefined = () => undefined) => {
  interface Look {
    work: string
    sent: string
  }
  const look = (): Look => ({ work: textOf(values()), sent: textOf(sent()) })
  let found: Look | undefined
  /** The same since the values were last sent. */
  let foundSince: Look | undefined
  const find = () => {
    if (found && foundSince) return
    const now = look()
    found ??= now
    foundSince ??= now
  }
  useEventListener(document, gestures, find, true)
  /** Whether a person has changed anything, or one entry of the values. */
  const isChanged = (name?: keyof Values) => {
    if (!found) return false
    if (name === undefined) return found.work !== textOf(values())
    return textOf(JSON.parse(found.work)[name]) !== textOf(values()[name])
  }
  const mayClose = useUnsaved(() => isChanged())
  /** They are saved, or others stand in their place. */
  const settle = () => (found = foundSince = undefined)
  /** They go out as they stand. Until the answer has come they are not saved yet. */
  const send = () => (foundSince = undefined)
  /** What was sent is saved; what a person has changed since is not. */
  const settleSent = () => (found = foundSince)
  /** What stands now is saved, and whatever becomes of it is a person's work. */
  const settleHere = () => (found = foundSince = look())
  /** What would have been sent before a person changed anything; nothing if nobody has touched the page. */
  const sentBefore = (): Record<string, unknown> | undefined => found && JSON.parse(found.sent)
  return { isChanged, mayClose, settle, send, settleSent, settleHere, sentBefore }
}
