/*
 * Holds the state of a file browser: the path of open folders, the disk, the entries and the
 * uploads. The last folder of the path is the current one, and an empty path means the top level.
 * Moves between folders go through `navigate`, which sets the path, resets the entries and fetches
 * those of the new place. New folders are created in the place that is open, and uploads go there
 * too unless they bring their own fields.
 */
import { computed, ref } from 'vue'
import type { AnyRecord } from '../crud'
import { buildFormData, transport, type RequestConfig } from '../http'
import type { DeviceFile } from '../platform/types'
import { appStore, collection } from '../store'

interface FileDetail {
  original_url: string
  file_name: string
  mime_type: string
  size: number
}

/** A file or folder. Records contain their attachments in the same form. */
export interface FileEntry {
  id: number
  name: string
  description?: string | null
  is_folder?: boolean
  slug: string
  /** The role of the file on its record. */
  collection?: string
  detail?: FileDetail | FileDetail[]
  member?: AnyRecord | null
  created_at?: string
  virtual_path?: string
}

export interface UploadTask {
  id: string
  file: File | DeviceFile
  state: 'pending' | 'optimizing' | 'uploading' | 'completed' | 'failed'
  status?: 'success' | 'error'
  /** In percent, without decimals. */
  progress: number
  disableOptimize?: boolean
  /** Uses the endpoint that needs no login. */
  fromPublic?: boolean
  /** The folder and disk that were open when the file was chosen, and whether it is for a record. */
  fields?: AnyRecord
  onProgress?: (percent: number) => void
  completed?: (entry: FileEntry) => void
}

/**
 * The detail may be a single object or a list. Of a list the first counts, and an empty one gives
 * undefined.
 */
export const detailOf = ({ detail }: Pick<FileEntry, 'detail'>) => (Array.isArray(detail) ? detail[0] : detail)

const deepestPath = 100

export const useFileManagerStore = appStore(
  'file-manager',
  'modules/common/fm',
  { entries: collection<FileEntry>().named('Entry', 'Entries') },
  ({ entries }) => {
    const folder_list = ref<FileEntry[]>([])
    const folder_loader_refresh_key = ref(0)
    const current_folder = computed(() => folder_list.value.at(-1))

    const uploadList = ref<UploadTask[]>([])
    const modalOpen = ref(false)
    const disk = ref('default')
    const busy = ref(false)
    const cachedImages = ref<Record<string, string>>({})

    // At the top level there is no current folder, so `folder_id` is undefined.
    const place = () => ({ folder_id: current_folder.value?.id, disk: disk.value })

    const fetchEntries = async (params: AnyRecord = {}, dontStore: boolean | { dontStore?: boolean } = false) => {
      const { folder_id, disk } = place()
      const only = typeof dontStore === 'boolean' ? dontStore : dontStore.dontStore
      // The parameters may name another folder, but the disk comes last and so is the open one: {
      // folder_id: 7 } lists folder 7 on the current disk.
      const fetched = await entries.fetch({ folder_id, ...params, disk }, only)
      // Counts the finished fetches, also those that are not stored. A failed one throws before
      // this line.
      folder_loader_refresh_key.value++
      return fetched
    }

    // Without fields the file goes to the place that is open at the time of the call. A task that
    // waits brings the fields noted when the file was chosen, so opening another folder meanwhile
    // does not redirect it.
    const uploadFile = async (
      { file, fields = place() }: Pick<UploadTask, 'file' | 'fields'>,
      onUploadProgress?: RequestConfig['onUploadProgress'],
      fromPublic = false,
    ): Promise<FileEntry> => {
      const target = fromPublic ? entries.at('/public') : entries
      // Is false for a file without a `path`, which is then sent as form data.
      const path = 'path' in file && (file.path as string)
      // Adds the file to the visible list only if that shows the same folder.
      const crudUpdate = fields.folder_id === current_folder.value?.id
      // The file itself goes into the form unless the transport takes paths and the file has one.
      // In that case the form holds just the fields, and the path is handed over under the name
      // `file`.
      if (!transport.takesFilePaths || !path)
        return target.store({ file, ...fields }, { useFormData: true, crudUpdate }, { onUploadProgress })
      return target.store(buildFormData(fields), { crudUpdate }, { filePath: [path], name: ['file'] })
    }

    /** Shows the folder at the new path. Does nothing while a list is loading or if the path has not changed. */
    const navigate = async (path: FileEntry[] | undefined) => {
      if (entries.list.loading || busy.value || !path) return
      // Must come before the fetch, because fetchEntries takes the folder from the end of this
      // path.
      folder_list.value = path
      await entries.reset()
      return fetchEntries()
    }

    const isDeepest = () => folder_list.value.length === deepestPath
    // With 99 open folders one more can be entered. With 100 the path is undefined, so `navigate`
    // does nothing.
    const enterFolder = (folder: FileEntry) => navigate(isDeepest() ? undefined : [...folder_list.value, folder])
    const changeDisk = (_disk?: string) => navigate(isDeepest() ? undefined : folder_list.value)
    // At the top level the missing current folder is itself passed as the path, so nothing
    // happens.
    const leaveCurrentFolder = () => navigate(current_folder.value && folder_list.value.slice(0, -1))
    const jumpToListFolder = (folder?: FileEntry) => {
      // Turns the folder into the number of folders to keep: in A, B, C the folder B gives 2 and
      // leaves A, B. No folder gives 0, the top level.
      const length = folder ? folder_list.value.findIndex(({ id }) => id === folder.id) + 1 : 0
      // A folder that is not in the path also gives 0, from -1 + 1, and must not lead to the top
      // level. Choosing the current folder changes nothing either.
      const stays = length === folder_list.value.length || (folder && !length)
      return navigate(stays ? undefined : folder_list.value.slice(0, length))
    }

    const deleteEntry = async (id: number) => {
      await entries.destroy(id, true)
      // The ids are compared as text, so 5 and '5' match. If the open folder itself was deleted,
      // its parent is shown.
      if (String(id) === String(current_folder.value?.id)) await leaveCurrentFolder()
    }

    return {
      folder_list,
      folder_loader_refresh_key,
      current_folder,
      uploadList,
      modalOpen,
      disk,
      busy,
      cachedImages,
      place,
      fetchEntries,
      uploadFile,
      // Only the fields named here are sent, whatever else the passed entry contains.
      updateFile: ({ id, name, description }: Pick<FileEntry, 'id'> & Partial<FileEntry>) =>
        entries.at('/files').update({ id, name, description, disk: disk.value }),
      // The place is spread last, so the payload cannot change the folder or the disk.
      createFolder: (payload: Pick<FileEntry, 'name' | 'description'>) =>
        entries.at('/folders').store({ ...payload, ...place() }),
      updateFolder: (payload: Partial<FileEntry> & { id: number }) =>
        entries.at('/folders').update({ ...payload, disk: disk.value }),
      deleteEntry,
      changeDisk,
      enterFolder,
      jumpToListFolder,
      leaveCurrentFolder,
    }
  },
)
