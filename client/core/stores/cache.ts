import { defineStore } from 'pinia'
import { changes } from '../renewal'
import type { AnyRecord } from '../crud'
import { valueAt } from '../helpers/copy'
import { locale } from '../i18n'

const isPlace = (value: unknown): value is AnyRecord => Boolean(value) && typeof value === 'object'

/** The language of the names in the stored lists, and the latest change that they include. */
let language = locale.value
let known = changes.value

/** Lists that pickers and filters have loaded, by a path with dots. They are kept until something changes. */
export const useCacheStore = defineStore('cache-store', {
  state: () => ({ selectable: {} }) as AnyRecord,
  actions: {
    /** Gives the stored value to the picker. If there is none, the loader runs and fills the picker itself. */
    async handelAutoCache<T>(
      path: string,
      take: (cached: T) => void,
      load: () => T | undefined | Promise<T | undefined>,
    ) {
      if (language !== locale.value || known !== changes.value) this.$reset()
      const cached = valueAt(this.$state, path)
      if (cached !== undefined && cached !== null) return take(cached)
      const before = changes.value
      const loaded = await load()
      // If a store refused the request, the result is undefined. That is not a list, so it is not kept.
      if (loaded !== undefined && loaded !== null && before === changes.value) this.keep(path, loaded)
    },
    keep(path: string, value: unknown) {
      const parts = path.split('.')
      const last = parts.pop()!
      let place: AnyRecord = this.$state
      for (const part of parts) {
        if (!isPlace(place[part])) place[part] = {}
        place = place[part]
      }
      place[last] = value
    },
    /** The store's usual reset would keep properties that were added later. */
    $reset() {
      for (const key of Object.keys(this.$state)) delete this.$state[key]
      this.$state.selectable = {}
      language = locale.value
      known = changes.value
    },
  },
})
