import type { InjectionKey } from 'vue'

/** The id of the label above a field, for controls to which no `for` leads. */
export const fieldLabelKey: InjectionKey<string | undefined> = Symbol('field label')
