import type { InjectionKey } from 'vue'
import type { Id } from '@/core/crud'

/**
 * With this function, a form informs the dialog around it that a new record was saved and that the form stays open with
 * it.
 */
export const storedKey: InjectionKey<(id: Id) => void> = Symbol('stored')
