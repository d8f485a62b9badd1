import { ref } from 'vue'
import { useFileManagerStore, type FileEntry } from '@/core/stores/file-manager'

/** Deletes an entry after the user has agreed, and reports its id. Only one at a time. */
export const useEntryRemoval = (entry: () => FileEntry, deleted: (id: number) => void) => {
  const store = useFileManagerStore()
  const deleting = ref(false)

  const remove = async () => {
    if (deleting.value) return
    deleting.value = true
    const { id } = entry()
    try {
      await store.deleteEntry(id)
      deleted(id)
    } catch {
      // The user has declined, or the error has already been shown.
    } finally {
      deleting.value = false
    }
  }

  return { deleting, remove }
}
