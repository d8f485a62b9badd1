import { computed, onMounted, provide, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { moveOn } from '@/core/unsaved'
import { storedKey } from './stored'

/**
 * For forms that fill a page. Opens the record in the route or a new one. After a new record is saved, the page
 * continues at its own address. `edit` is the name of the route with the record's id in `parameter`.
 */
export const useFormPage = (edit: string, parameter: string, open: (id?: number) => unknown) => {
  const route = useRoute()
  const router = useRouter()
  const app = edit.replace(/edit$/, '')
  const id = computed(() => Number(route.params[parameter]) || undefined)

  let stored: number | undefined
  provide(storedKey, saved => {
    stored = Number(saved)
    void moveOn(() => router.replace({ name: edit, params: { [parameter]: saved } }))
  })
  onMounted(() => open(id.value))
  watch(id, wanted => {
    if (route.name?.toString().startsWith(app) && wanted !== stored) open(wanted)
    stored = undefined
  })
  return id
}
