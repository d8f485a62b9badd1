import { createSharedComposable, useNow } from '@vueuse/core'

/** The present time, updated every second. All users share one timer, which stops when nobody uses it. */
export const useSecond = createSharedComposable(() => useNow({ interval: 1000 }))
