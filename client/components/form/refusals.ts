import { nextTick, type InjectionKey, type Ref } from 'vue'
import { mark } from '@/core/kit-access'

/** The server's errors for a record, by field. A field in a line has a name such as `items.3.quantity`. */
export type Refusals = Record<string, string[]>

export const refusalsKey: InjectionKey<Ref<Refusals>> = Symbol('refusals')

export const refusalsOf = (failure: unknown): Refusals =>
  (failure as { data?: { errors?: Refusals } })?.data?.errors ?? {}

/**
 * Marks a control as wrong for screen readers, with the id of the element that contains the reason. Without a reason,
 * removes the mark.
 */
export const tieFault = (place?: Element | null, reason?: string) =>
  mark(place?.querySelector('input, textarea, [role=combobox]'), {
    'aria-invalid': reason && true,
    'aria-describedby': reason,
  })

/** Moves to the first wrong field. It may be far from the buttons, or in another tab. */
export const showFirstFault = async (form?: Element | null) => {
  await nextTick()
  const wrong = form?.querySelector('.validate-input.is-invalid')
  const tab = document.getElementById(wrong?.closest('[role=tabpanel]')?.getAttribute('aria-labelledby') ?? '')
  if (tab?.ariaSelected === 'false') {
    tab.click()
    await nextTick()
  }
  // There may be other controls before the one that belongs to the label, such as the country before a phone number.
  const { control } = (wrong?.previousElementSibling ?? {}) as Partial<HTMLLabelElement>
  const place = control ?? wrong?.querySelector<HTMLElement>('input, textarea, [tabindex="0"]')
  place?.focus({ preventScroll: true })
  wrong?.scrollIntoView({ block: 'center' })
}
