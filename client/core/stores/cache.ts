import { defineStore } from 'pinia'
import { changes } from '../renewal'
import type { AnyRecord } from '../crud'
import { valueAt } from '../helpers/copy'
import { locale } from '../i18n'

const isPlace = (value: unknown): value is AnyRecord => Boolean(value) && typeof value === 'object'

/** The language whose names the kept lists bear, and the latest change that they know. */
let language = locale.value
let known = changes.value

/** The option lists that pickers and filters have loaded, by dotted path, until anything changes. */
export const useCacheStore = defineStore('cache-store', {
  state: () => ({ selectable: {} }) as AnyRecord,
  actions: {
    /** Hands over the cached value; without one the loader runs and fills the picker itself. */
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
      // A fetch that was turned away resolves with nothing, and nothing is no list.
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
    /** Pinia's own keeps what was added since the start. */
    $reset() {
      for (const key of Object.keys(this.$state)) delete this.$state[key]
      this.$state.selectable = {}
      language = locale.value
      known = changes.value
    },
  },
})
