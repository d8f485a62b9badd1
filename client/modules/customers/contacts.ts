import { isTruthy } from '@contract/values'
import type { Contact } from '@server/modules/customers/record'
import { defaultCountry, type PhoneNumberValue } from '@/components/people/phone-number'
import { randomId } from '@/core/helpers/random'

/** A contact as forms edit it. One that the server does not know yet has an id of the screen's own. */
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

/** What a new customer begins with who was searched for in vain: customers are looked up by their numbers too. */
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

/** Whether a number stands twice in the list. */
export const hasDuplicates = (contacts: Pick<EditedContact, 'contact_phone'>[]) => {
  const numbers = contacts.flatMap(({ contact_phone: phone }) => {
    const number = withoutBlanks(phone?.value)
    return number ? `${phone?.country} ${number}` : []
  })
  return new Set(numbers).size < numbers.length
}

/** Whoever came through a form of the company may never have been asked for a number. */
const isStored = ({ id }: EditedContact) => typeof id === 'number'

/** Whether a form may save the list: at least one contact, each with a name and a number of his own. */
export const areComplete = (contacts?: EditedContact[] | null) =>
  Boolean(contacts?.length) &&
  contacts!.every(
    contact => contact.name?.trim() && (withoutBlanks(contact.contact_phone?.value) || isStored(contact)),
  ) &&
  !hasDuplicates(contacts!)
