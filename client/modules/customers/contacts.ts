import { isTruthy } from '@contract/values'
import type { Contact } from '@server/modules/customers/record'
import { defaultCountry, type PhoneNumberValue } from '@/components/people/phone-number'
import { randomId } from '@/core/helpers/random'

/** A contact in a form. A new one has a temporary id. */
export type EditedContact = Partial<Omit<Contact, 'id' | 'contact_phone'>> & {
  id: number | string
  name: string
  contact_phone: PhoneNumberValue
}

export const newContact = (is_primary = false): EditedContact => ({
  id: `new-${randomId(12)}`,
  is_primary,
  name: '',
  contact_phone: { value: '', country: defaultCountry() },
  email: '',
})

/**
 * The initial values of a new customer after a search without results. The typed text may be a name or a phone number.
 */
export const customerBegunWith = (typed: string) =>
  /^\+?[\d\s-]{5,}$/.test(typed)
    ? { contacts: [{ ...newContact(true), contact_phone: { value: typed, country: defaultCountry() } }] }
    : { company_name: typed }

export const isPrimary = ({ is_primary }: { is_primary?: unknown }) => isTruthy(is_primary)

export const findPrimaryContact = <C extends { is_primary?: unknown }>(contacts?: C[] | null) =>
  contacts?.find(isPrimary)

export const withoutBlanks = (number: unknown) => String(number ?? '').replace(/\s/g, '')

export const contactsPayload = (contacts: EditedContact[]) =>
  contacts.map(({ contact_phone: phone, ...contact }) => ({
    ...contact,
    contact_phone: { ...phone, value: withoutBlanks(phone.value) },
  }))

/** Whether the list contains a number twice. */
export const hasDuplicates = (contacts: Pick<EditedContact, 'contact_phone'>[]) => {
  const numbers = contacts.flatMap(({ contact_phone: phone }) => {
    const number = withoutBlanks(phone?.value)
    return number ? `${phone?.country} ${number}` : []
  })
  return new Set(numbers).size < numbers.length
}

/** Somebody who came through a web form may not have been asked for a number. */
const isStored = ({ id }: EditedContact) => typeof id === 'number'

/** Whether a form can save the list: it has at least one contact, and each has a name and a different number. */
export const areComplete = (contacts?: EditedContact[] | null) =>
  Boolean(contacts?.length) &&
  contacts!.every(
    contact => contact.name?.trim() && (withoutBlanks(contact.contact_phone?.value) || isStored(contact)),
  ) &&
  !hasDuplicates(contacts!)
