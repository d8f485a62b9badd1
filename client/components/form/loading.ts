import type { InjectionKey, Ref } from 'vue'

/** Whether the form around is still loading its record, so that its fields have no values yet. */
export const formLoadingKey: InjectionKey<Ref<boolean>> = Symbol('form loading')
