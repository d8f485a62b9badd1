import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { compressImage } from './helpers/files'
import { useDialogsStore } from './stores/dialogs'
import { useFileManagerStore, type FileEntry, type UploadTask } from './stores/file-manager'
import { failure, fakeServer } from './testing/fake-server'
import { useFileManager } from './upload-queue'

vi.mock('./helpers/files', () => ({ compressImage: vi.fn(async (file: File) => file) }))

const entries = 'modules/common/fm/entries'
const folder = (id: number) => ({ id, is_folder: true }) as FileEntry
const task = (id: string, type = 'text/plain', more = {}): UploadTask => ({
  id,
  file: new File([id], `${id}.x`, { type }),
  state: 'pending',
  progress: 0,
  ...more,
})

let server: ReturnType<typeof fakeServer>
let scope: ReturnType<typeof effectScope>
beforeEach(() => {
  scope = effectScope()
  vi.useFakeTimers()
  server = fakeServer()
})
afterEach(() => {
  scope.stop()
  vi.useRealTimers()
})

test('works one task after the other; a failed one holds nobody up', async () => {
  const upload = ({ data, onUploadProgress }: any) => {
    onUploadProgress({ loaded: 1, total: 3 })
    if (data.get('file').name === 'b.x') throw failure(422)
    return { data: { id: 1, name: data.get('file').name } }
  }
  Object.assign(server.replies, { [`POST ${entries}`]: upload, [`POST ${entries}/public`]: upload })
  const completed = vi.fn()
  const { uploadList } = scope.run(useFileManager)!
  uploadList.value.push(
    task('a', 'image/png', { completed }),
    task('b'),
    task('c', 'image/png', { fromPublic: true, disableOptimize: true }),
  )

  const mayLeave = () => dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const states = () => uploadList.value.map(({ state, status }) => `${state} ${status}`)
  await vi.advanceTimersByTimeAsync(1400)
  expect(states()).toEqual(['completed success', 'pending undefined', 'pending undefined'])
  expect(uploadList.value[0].progress).toBe(33)
  expect(mayLeave()).toBe(false)
  expect(completed).toHaveBeenCalledExactlyOnceWith({ id: 1, name: 'a.x' })
  await vi.advanceTimersByTimeAsync(1500)
  expect(states()).toEqual(['failed error', 'pending undefined'])
  await vi.advanceTimersByTimeAsync(3000)
  expect(states()).toEqual([])
  expect(mayLeave()).toBe(true)
  expect(server.requests).toEqual([`POST ${entries}`, `POST ${entries}`, `POST ${entries}/public`])
  expect(compressImage).toHaveBeenCalledOnce()
})

test('walks the folders and lists the open one', async () => {
  const store = useFileManagerStore()
  await store.enterFolder(folder(1))
  await store.enterFolder(folder(2))
  await store.jumpToListFolder(folder(2))
  await store.jumpToListFolder(folder(9))
  await store.jumpToListFolder(folder(1))
  const deleted = store.deleteEntry(1)
  useDialogsStore().items[0].accept!()
  await deleted
  await store.jumpToListFolder()
  await store.leaveCurrentFolder()
  const list = (id?: number) => `GET ${entries}?${id ? `folder_id=${id}&` : ''}disk=default`
  expect(server.requests).toEqual([list(1), list(2), list(1), `DELETE ${entries}/1`, list()])
  expect(store.folder_loader_refresh_key).toBe(4)

  store.folder_list = Array.from({ length: 100 }, (_, id) => folder(id + 1))
  await store.enterFolder(folder(101))
  await store.changeDisk()
  expect(server.requests).toHaveLength(5)
  await store.leaveCurrentFolder()
  expect(store.current_folder?.id).toBe(99)
})

test.each([
  [{ mime_type: 'image/png' }, true],
  [[{ mime_type: 'image/png' }], true],
  [{ mime_type: 'image/svg+xml' }, false],
  [undefined, false],
])('tells whether %j can be previewed', (detail, expected) => {
  const { isPreviewable } = scope.run(useFileManager)!
  expect(isPreviewable({ detail } as FileEntry)).toBe(expected)
})
