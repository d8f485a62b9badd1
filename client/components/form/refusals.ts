import { nextTick, type InjectionKey, type Ref } from 'vue'

/** What the server has against a record, by field; a field of a line is named as `items.3.quantity`. */
export type Refusals = Record<string, string[]>

export const refusalsKey: InjectionKey<Ref<Refusals>> = Symbol('refusals')

export const refusalsOf = (failure: unknown): Refusals =>
  (failure as { data?: { errors?: Refusals } })?.data?.errors ?? {}

/** A form's buttons are always in sight, but the field that holds the save back may be far from them. */
export const showFirstFault = async (form?: Element | null) => {
  await nextTick()
  const wrong = form?.querySelector('.validate-input.is-invalid')
  wrong?.querySelector<HTMLElement>('input, textarea, [tabindex="0"]')?.focus({ preventScroll: true })
  wrong?.scrollIntoView({ block: 'center' })
}
