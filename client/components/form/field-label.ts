import type { InjectionKey } from 'vue'

/** The id of the label above a field, for controls that cannot be connected by `for`. */
export const fieldLabelKey: InjectionKey<string | undefined> = Symbol('field label')
