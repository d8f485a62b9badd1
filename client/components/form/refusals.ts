import type { InjectionKey, Ref } from 'vue'

/** What the server has against a record, by field; a field of a line is named as `items.3.quantity`. */
export type Refusals = Record<string, string[]>

export const refusalsKey: InjectionKey<Ref<Refusals>> = Symbol('refusals')

export const refusalsOf = (failure: unknown): Refusals =>
  (failure as { data?: { errors?: Refusals } })?.data?.errors ?? {}
