import { browser } from './browser'
import type { Platform } from './types'

export type * from './types'

/** The functions of the browser. The phone shell replaces them before the client starts. */
export const platform: Platform = { ...browser }
