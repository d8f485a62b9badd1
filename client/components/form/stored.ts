import type { InjectionKey } from 'vue'
import type { Id } from '@/core/crud'

/** How a form tells the dialog around it that its new record is stored, and that it goes on with that. */
export const storedKey: InjectionKey<(id: Id) => void> = Symbol('stored')
