import { createSharedComposable, useNow } from '@vueuse/core'

/** The present moment, second by second. However many watch it, it ticks once, and not at all while nobody does. */
export const useSecond = createSharedComposable(() => useNow({ interval: 1000 }))
