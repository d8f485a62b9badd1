import { expect, it } from 'vitest'
import { defineComponent, h, nextTick, ref } from 'vue'
import { useDialogsStore } from './stores/dialogs'
import { mount } from './testing/mount'
import { mayLeave, useUnsaved, useUnsavedValues } from './unsaved'

const typed = () => document.dispatchEvent(new Event('input'))
const leaves = () => {
  const event = new Event('beforeunload', { cancelable: true })
  window.dispatchEvent(event)
  return !event.defaultPrevented
}

/** A dialog with a form, and a page that tracks its changes itself. */
const openPage = () => {
  const values = ref<{ name: string | null }>({ name: null })
  const changed = ref(false)
  let mayClose!: () => Promise<boolean>
  let forgetChanges!: () => void
  const Form = defineComponent(() => {
    forgetChanges = useUnsavedValues(() => values.value).forgetChanges
    return () => h('i')
  })
  const Frame = defineComponent(() => {
    mayClose = useUnsaved()
    return () => h(Form)
  })
  const { unmount } = mount(
    defineComponent(() => {
      useUnsaved(() => changed.value)
      return () => h(Frame)
    }),
  )
  return { values, changed, mayClose, forgetChanges, unmount }
}

it('asks before typed work goes, and only then', async () => {
  const { values, changed, mayClose, forgetChanges, unmount } = openPage()
  const questions = useDialogsStore()
  values.value.name = 'a value that the form begins with'
  typed()
  expect(await mayClose()).toBe(true)

  values.value.name = 'typed'
  expect(leaves()).toBe(false)
  const closing = mayClose()
  questions.items[0].decline!()
  expect(await closing).toBe(false)

  forgetChanges()
  changed.value = true
  expect(await mayClose()).toBe(true)
  const leaving = mayLeave()
  questions.items[0].accept!()
  expect(await leaving).toBe(true)
  // Leaving a page may include a redirect.
  expect(await mayLeave()).toBe(true)
  changed.value = false
  typed()
  changed.value = true
  expect(leaves()).toBe(false)

  unmount()
  await nextTick()
  expect(leaves()).toBe(true)
})

it('what depends on changes is drawn anew when there are some and when they are saved, but not before the field has read them', async () => {
  const values = ref({ name: '' })
  const drawn: boolean[] = []
  let countAsSaved!: () => void
  const { unmount } = mount(
    defineComponent(() => {
      const unsaved = useUnsavedValues(() => values.value)
      countAsSaved = unsaved.countAsSaved
      return () => h('i', String(drawn.push(unsaved.isChanged())))
    }),
  )
  typed()
  await nextTick()
  expect(drawn).toEqual([false])
  values.value.name = 'dictated'
  await nextTick()
  countAsSaved()
  await nextTick()
  expect(drawn).toEqual([false, true, false])
  unmount()
})

it('whoever closes while a save is on its way is asked only if the answer leaves something unsaved', async () => {
  const [changed, sending] = [ref(true), ref(true)]
  let mayClose!: ReturnType<typeof useUnsaved>
  const { unmount } = mount(
    defineComponent(() => {
      mayClose = useUnsaved(
        () => changed.value,
        () => sending.value,
      )
      return () => h('i')
    }),
  )
  const questions = useDialogsStore()
  const closing = mayClose({ waits: true })
  await nextTick()
  expect(questions.items).toEqual([])
  changed.value = sending.value = false
  expect(await closing).toBe(true)
  expect(questions.items).toEqual([])
  unmount()
})
