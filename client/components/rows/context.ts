import type { InjectionKey, Ref } from 'vue'

/** True for controls in an editor of rows. */
export const inRowsKey: InjectionKey<boolean> = Symbol('in rows')

/** The name of the column that contains a picker. */
export const cellNameKey: InjectionKey<Ref<string>> = Symbol('cell name')
