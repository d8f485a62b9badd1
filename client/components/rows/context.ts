import type { InjectionKey } from 'vue'

/** True for a control that stands in an editor of rows. */
export const inRowsKey: InjectionKey<boolean> = Symbol('in rows')
