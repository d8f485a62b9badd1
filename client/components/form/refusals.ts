import { nextTick, type InjectionKey, type Ref } from 'vue'
import { mark } from '@/core/kit-access'

/** What the server has against a record, by field; a field of a line is named as `items.3.quantity`. */
export type Refusals = Record<string, string[]>

export const refusalsKey: InjectionKey<Ref<Refusals>> = Symbol('refusals')

export const refusalsOf = (failure: unknown): Refusals =>
  (failure as { data?: { errors?: Refusals } })?.data?.errors ?? {}

/** The control in this place says that it is wrong, and in which element the reason stands; without one that it is right. */
export const tieFault = (place?: Element | null, reason?: string) =>
  mark(place?.querySelector('input, textarea, [role=combobox]'), {
    'aria-invalid': reason && true,
    'aria-describedby': reason,
  })

/** A form's buttons are always in sight, but the field that holds the save back may be far from them, or on another tab. */
export const showFirstFault = async (form?: Element | null) => {
  await nextTick()
  const wrong = form?.querySelector('.validate-input.is-invalid')
  const tab = document.getElementById(wrong?.closest('[role=tabpanel]')?.getAttribute('aria-labelledby') ?? '')
  if (tab?.ariaSelected === 'false') {
    tab.click()
    await nextTick()
  }
  // Other controls may stand before the one that the label names, as the country before a phone number.
  const { control } = (wrong?.previousElementSibling ?? {}) as Partial<HTMLLabelElement>
  const place = control ?? wrong?.querySelector<HTMLElement>('input, textarea, [tabindex="0"]')
  place?.focus({ preventScroll: true })
  wrong?.scrollIntoView({ block: 'center' })
}
