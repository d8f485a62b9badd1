import { storeToRefs } from 'pinia'
import { watch } from 'vue'
import { build } from './build'
import { compressImage } from './helpers/files'
import { detailOf, useFileManagerStore, type FileEntry, type UploadTask } from './stores/file-manager'

const previewable = [
  'image',
  'image/jpeg',
  'image/jpg',
  'image/png',
  'image/svg',
  'svg',
  'image/gif',
  'gif',
  'image/webp',
]

/** How long a finished upload stays visible before the next one starts. */
const pause = 1500

export const isPreviewable = (entry: FileEntry) => previewable.includes(detailOf(entry)?.mime_type ?? '')

type SelectedCallback = (entries: FileEntry[]) => void
let selectedCallback: SelectedCallback | undefined
let running = false

const optimized = async (task: UploadTask) => {
  const { file, disableOptimize } = task
  if (build.isMobile || disableOptimize || !(file instanceof File) || !file.type.includes('image')) return file
  task.state = 'optimizing'
  return compressImage(file, { quality: 0.4, maxWidth: 1024, maxHeight: 1024 }).catch(failure => {
    console.error(failure)
    throw failure
  })
}

const uploadFile = async (task: UploadTask) => {
  const reportProgress = ({ loaded, total }: { loaded: number; total: number }) => {
    task.progress = Math.min(100, Math.round((loaded * 100) / (total || 1)))
    task.onProgress?.(task.progress)
  }
  try {
    const file = await optimized(task)
    task.state = 'uploading'
    const entry = await useFileManagerStore().uploadFile({ file, fields: task.fields }, reportProgress, task.fromPublic)
    task.status = 'success'
    task.completed?.(entry)
    task.state = 'completed'
  } catch (failure) {
    task.status = 'error'
    task.state = 'failed'
    throw failure
  }
}

/** Processes the whole queue, one upload at a time for the whole client. A failed upload does not stop the others. */
const workQueue = async () => {
  const store = useFileManagerStore()
  if (running) return
  running = true
  const askBeforeLeaving = (event: Event) => store.uploadList.some(({ status }) => !status) && event.preventDefault()
  addEventListener('beforeunload', askBeforeLeaving)
  while (store.uploadList.length) {
    const task = store.uploadList[0]
    await uploadFile(task).catch(() => {})
    await new Promise(resolve => setTimeout(resolve, pause))
    store.uploadList = store.uploadList.filter(({ id }) => id !== task.id)
  }
  removeEventListener('beforeunload', askBeforeLeaving)
  running = false
}

/** The upload queue and the state of the global file dialog. All callers share them. */
export const useFileManager = () => {
  const store = useFileManagerStore()
  const { uploadList, modalOpen: state, disk, busy, cachedImages } = storeToRefs(store)
  watch(() => uploadList.value.length, workQueue, { immediate: true })

  return {
    uploadList,
    uploadFile,
    state,
    open: () => void (state.value = true),
    close: () => void (state.value = false),
    toggle: () => void (state.value = !state.value),
    /** Sets the function that receives the files chosen in the global dialog. */
    selected: (callback: SelectedCallback) => void (selectedCallback = callback),
    hasReceiver: () => Boolean(selectedCallback),
    insert: (entries: FileEntry[]) => selectedCallback?.(entries),
    disk,
    setDisk: (name: string) => void (disk.value = name),
    busy,
    imageCache: (slug: string, address?: string): string | undefined => {
      if (address) cachedImages.value[slug] = address
      return cachedImages.value[slug]
    },
    cachedImages,
    isPreviewable,
  }
}
