import { ref } from 'vue'
import { useFileManagerStore, type FileEntry } from '@/core/stores/file-manager'

/** Deletes an entry once the user has confirmed it, and tells its id when it is gone. One at a time. */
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
      // Declined, or the alert of the failed request tells the reason.
    } finally {
      deleting.value = false
    }
  }

  return { deleting, remove }
}
