import type { InjectionKey, Ref } from 'vue'

/** True for a control that stands in an editor of rows. */
export const inRowsKey: InjectionKey<boolean> = Symbol('in rows')

/** What the column around a picker is called. */
export const cellNameKey: InjectionKey<Ref<string>> = Symbol('cell name')
