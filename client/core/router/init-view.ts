import { models } from '@contract/models'
import { nextTick, onMounted, watch } from 'vue'
import { useRoute } from 'vue-router'
import { decodeBase64Json } from '../helpers/values'

/** The record in an address. Anybody can write an address, so the id must be a whole number. */
export const readInitView = (text: unknown) => {
  const { id, type } = decodeBase64Json(text) ?? {}
  if (typeof id === 'object' || !/^[1-9]\d{0,14}$/.test(String(id))) return undefined
  return { id: Number(id), type: typeof type === 'string' ? type : undefined }
}

/** The link to the page that opens this record, if there is one for its kind. */
export const initViewLink = (type: string, id: number) => {
  const name = models.routes[type]
  return name ? { name, query: { init_view: btoa(JSON.stringify({ id, type })) } } : undefined
}

/** When the page has appeared, opens the record that the address names in `init_view`. */
export const useInitView = (open: (id: number, type?: string) => unknown) => {
  const route = useRoute()
  const page = route.name
  const follow = async () => {
    await nextTick()
    const named = route.name === page && readInitView(route.query.init_view)
    if (named) open(named.id, named.type)
  }
  onMounted(follow)
  watch(() => route.query.init_view, follow)
}
