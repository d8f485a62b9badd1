/*
 * Mounts upload controls and checks which of them takes a dropped or pasted file, what is refused,
 * and how stored files join the attachments. Uploads are read from the list in the file manager's
 * store, which the controls of a page share. The fake server never answers, so an upload stays in
 * that list until a test finishes it by hand, through `completed` or a new status. The last test
 * puts a control into a validated form.
 */
import useVuelidate from '@vuelidate/core'
import { beforeEach, expect, test } from 'vitest'
import { h, nextTick } from 'vue'
import { installMixin } from '@/core/mixin'
import { useFileManagerStore, type FileEntry } from '@/core/stores/file-manager'
import { useMessageStore } from '@/core/stores/message'
import { fakeServer } from '@/core/testing/fake-server'
import { mount } from '@/core/testing/mount'
import FileManagerAttachments from './FileManagerAttachments.vue'

const waiting = () => new Promise(() => {})
const entry = (id: number, name = `${id}.pdf`) => ({ id, name, slug: name }) as FileEntry

/**
 * The size of a `File` follows from its content and is read-only, so an own property covers it. A
 * file of 30,000 kilobytes then needs one byte of content.
 */
const fileOf = (name: string, kilobytes = 1) => {
  const file = new File(['x'], name)
  Object.defineProperty(file, 'size', { value: kilobytes * 1024 })
  return file
}

/**
 * Sends a plain event with the file data attached. It must bubble to reach listeners further up,
 * and be cancelable, or `defaultPrevented` would stay false whatever a listener does. The event is
 * returned so that a test can read that flag.
 */
const give = (kind: 'paste' | 'drop', target: Element, files: File[], types = ['Files']) => {
  const event = new Event(kind, { bubbles: true, cancelable: true })
  const data = { files, types }
  Object.assign(event, kind === 'paste' ? { clipboardData: data } : { dataTransfer: data })
  target.dispatchEvent(event)
  return event
}

const queued = () => useFileManagerStore().uploadList.map(({ file }) => file.name)

let unmount = () => {}
/** Several upload controls with different props, and a text editor next to them. */
const show = (...widgets: object[]) => {
  const page = () => [...widgets.map(given => h(FileManagerAttachments, given)), h('p', { contenteditable: 'true' })]
  const shown = mount({ render: page }, {}, {}, { install: installMixin })
  unmount = shown.unmount
  return { editor: shown.root.querySelector('p')!, widgets: shown.root.querySelectorAll<HTMLElement>('.attachments') }
}

beforeEach(() => {
  // Takes down the page of the previous test, whose controls could otherwise still react to a
  // paste. Before the first test this does nothing.
  unmount()
  fakeServer({ 'POST modules/common/fm/entries': waiting })
})

test('a read-only widget takes neither dropped nor pasted files', () => {
  const { widgets } = show({ attachments: [entry(1)], readonly: true })
  widgets[0].focus()
  const uploader = widgets[0].querySelector('.file-uploader')!
  for (const kind of ['drop', 'paste'] as const) give(kind, uploader, [fileOf('a.pdf')])
  expect(queued()).toEqual([])
  expect(widgets[0].querySelectorAll('.remove, .add')).toHaveLength(0)
})

test('one paste reaches the one widget that has the focus, and never takes files from a text editor', () => {
  // The two controls differ in `public`, so `fromPublic` being false below proves that the second
  // one took the file. The first two pastes find no control with the focus and go nowhere.
  const { editor, widgets } = show({ public: true }, {})
  give('paste', document.body, [fileOf('nobody.pdf')])
  give('paste', editor, [fileOf('editor.png')])
  expect(queued()).toEqual([])
  widgets[1].focus()
  const store = useFileManagerStore()
  store.folder_list = [entry(4)]
  expect(give('paste', widgets[1], [fileOf('second.pdf')]).defaultPrevented).toBe(true)
  store.folder_list = []
  // The upload goes to the folder that was open when the file was chosen, even if it starts later.
  expect(store.uploadList.map(({ file, fromPublic, fields }) => [file.name, fromPublic, fields])).toEqual([
    ['second.pdf', false, { folder_id: 4, disk: 'default', of_record: true }],
  ])
})

test('without any focus a paste reaches the only widget of the page', () => {
  const { editor } = show({})
  // Copied cells bring a picture along with their text. Because text is present, the paste is left
  // to the browser and `cells.png` is not queued.
  const cells = give('paste', document.body, [fileOf('cells.png')], ['text/plain', 'text/html', 'Files'])
  expect(cells.defaultPrevented).toBe(false)
  give('paste', document.body, [fileOf('scan.pdf')])
  expect(queued()).toEqual(['scan.pdf'])
  expect(give('paste', editor, []).defaultPrevented).toBe(false)
})

// Sizes are in kilobytes. 5001 is already too large for a limit of 5, although 5 × 1024 would be
// 5120. The same 30,000 pass when the file may be compressed first.
test.each([
  ['compressed, a large file', {}, [30_000], undefined],
  ['as they are, a large file', { noOptimize: true }, [30_000], { max: 5 }],
  ['one of three too large', { noOptimize: true }, [1, 5001, 1], { max: 5 }],
  ['an empty file', {}, [0], { max: 50 }],
])('takes a batch whole or not at all: %s', (_, given, sizes, refused) => {
  const { widgets } = show(given)
  give(
    'drop',
    widgets[0].querySelector('.file-uploader')!,
    sizes.map((size, index) => fileOf(`${index}.pdf`, size)),
  )
  // One bad file keeps the whole batch out, and the user gets one message, not one for each file.
  expect(queued()).toHaveLength(refused ? 0 : sizes.length)
  expect(useMessageStore().items).toHaveLength(refused ? 1 : 0)
})

test('attaches what is stored up to the limit, and renews what is attached already', async () => {
  let attached: FileEntry[] = [entry(1), entry(2)]
  // Only the variable changes; the page goes on passing the first list. The control itself has to
  // carry a change over to the next step.
  const change = (entries: FileEntry[]) => (attached = entries)
  const { widgets } = show({ attachments: attached, 'onUpdate:attachments': change })
  give('drop', widgets[0].querySelector('.file-uploader')!, [fileOf('3.pdf'), fileOf('4.pdf')])
  const [third, fourth] = useFileManagerStore().uploadList
  // Two entries are attached and the limit is three, so entry 3 still fits. Entry 4 is refused
  // with a message when its upload completes.
  third.completed!(entry(3))
  fourth.completed!(entry(4))
  expect(attached.map(({ id }) => id)).toEqual([1, 2, 3])
  expect(useMessageStore().items).toHaveLength(1)

  // An entry with a known id replaces the old one in its place, so it gets through even though the
  // list is full.
  third.completed!(entry(2, 'renamed.pdf'))
  expect(attached.map(({ name }) => name)).toEqual(['1.pdf', 'renamed.pdf', '3.pdf'])
  // The buttons must be redrawn first. The first one then belongs to entry 1.
  await nextTick()
  widgets[0].querySelector<HTMLElement>('.remove')!.click()
  expect(attached.map(({ id }) => id)).toEqual([2, 3])
})

test('a form is not saved while one of its own files is on its way', async () => {
  let check!: () => Promise<boolean>
  const form = {
    setup() {
      const validation = useVuelidate()
      // Validating the form also validates the controls inside it, which is how an upload can hold
      // back saving. `check` is set once `mount` has run this setup.
      check = () => validation.value.$validate()
      return () => h(FileManagerAttachments)
    },
  }
  const shown = mount(form, {}, {}, { install: installMixin })
  unmount = shown.unmount
  const { uploadList } = useFileManagerStore()
  // Belongs to no control of this form, so it must not block saving. It takes index 0, which puts
  // `offer.pdf` at index 1.
  uploadList.push({ id: 'of another page', file: fileOf('other.pdf'), state: 'pending', progress: 0 })
  expect(await check()).toBe(true)
  give('drop', shown.root.querySelector('.file-uploader')!, [fileOf('offer.pdf')])
  expect(await check()).toBe(false)
  uploadList[1].status = 'success'
  expect(await check()).toBe(true)
})
