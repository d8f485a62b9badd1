import type { PgTable } from 'drizzle-orm/pg-core'
import { parsePhoneNumberFromString, type CountryCode } from 'libphonenumber-js/min'
import { isTruthy, westernDigits } from '@contract/values'
import type { ColumnName } from '../../core/columns'
import type { Context } from '../../core/context'
import { readInput } from '../../core/input'
import { linesOf } from '../../core/lines'
import { asId, asList, asObject } from '../../core/query'
import { invalid, Refusal, type FieldErrors } from '../../core/refusal'
import { settingValue } from '../settings/values'
import { customerContacts, type ContactPhone } from './tables'

export type NewContact = Omit<typeof customerContacts.$inferInsert, 'customer_id'>

export const defaultCountry = async (context: Context) =>
  (await settingValue<string>(context, 'general', 'app_country_code')) || 'EG'

const validNumber = (typed: string, country: string) => {
  const number = parsePhoneNumberFromString(typed, country as CountryCode)
  return number?.isValid() ? number : undefined
}

export const plainNumber = (typed: string, country: string) =>
  validNumber(typed, country)?.number ?? westernDigits(typed).replace(/[^\d+]/g, '')

/** Turns a dialled number into the form by which contacts are found. */
export const dialledNumber = async (context: Context, typed: string) =>
  plainNumber(typed, await defaultCountry(context))

/** The number in international form if it is valid, otherwise as typed. */
export const readPhone = (given: unknown, country: string): ContactPhone => {
  const phone = typeof given === 'object' ? asObject(given) : { value: given }
  const value = westernDigits(String(phone.value ?? '')).replace(/\s/g, '')
  const home = /^[A-Z]{2}$/.test(phone.country) ? phone.country : country
  const number = validNumber(value, home)
  return { value: number?.number ?? value, country: number?.country ?? home }
}

/** A phone number from a visitor. His form does not ask for the country. */
export const visitorsNumber = async (context: Context, typed: string): Promise<string> =>
  validNumber(typed, await defaultCountry(context))?.number ?? typed

const texts = ['name', 'email', 'job_title', 'national_id', 'address', 'location']

const readContact = async (context: Context, given: Record<string, unknown>, country: string, optional: boolean) => {
  const contact_phone = readPhone(given.contact_phone, country)
  const number = plainNumber(contact_phone.value, contact_phone.country)
  const errors: FieldErrors =
    number || (optional && !contact_phone.value) ? {} : { phone: contact_phone.value ? 'wrong' : 'required' }
  const read = await readInput(context, customerContacts, texts, given, { errors })
  return { ...read, id: asId(given.id), is_primary: isTruthy(given.is_primary), contact_phone, number } as NewContact
}

const isBlank = (contact: Record<string, unknown>) =>
  !readPhone(contact.contact_phone, '').value && texts.every(name => !contact[name])

/**
 * Checks the contacts that a form sends for a customer: at least one, exactly one primary contact, and no number twice.
 * If contacts are `optional`, a name is enough, and empty ones are left out.
 */
const readContacts = async (context: Context, given: unknown, home?: string, optional = false) => {
  const list = asList(given)
    .map(asObject)
    .filter(contact => !optional || !isBlank(contact))
  if (!list.length && !optional) throw invalid({ contacts: 'required' })
  const country = home ?? (await defaultCountry(context))
  const contacts: NewContact[] = []
  try {
    for (const contact of list) contacts.push(await readContact(context, contact, country, optional))
  } catch (refusal) {
    if (!(refusal instanceof Refusal && refusal.errors)) throw refusal
    throw invalid(Object.fromEntries(Object.entries(refusal.errors).map(([name, error]) => [`contact_${name}`, error])))
  }
  const numbers = contacts.map(({ number }) => number).filter(Boolean)
  if (new Set(numbers).size < numbers.length) throw invalid({ contact_phone: 'taken' })
  const primary = contacts.find(({ is_primary }) => is_primary) ?? contacts[0]
  return contacts.map(contact => ({ ...contact, is_primary: contact === primary }))
}

/**
 * Contacts as lines in the resource of their owner. The table needs `contactColumns`. A contact that came without a
 * phone number, for example through a web form, can be kept without one.
 */
export const contactLines = <T extends PgTable>(table: T, owner: ColumnName<T>, { optional = false } = {}) => ({
  ...linesOf(table, owner, { fields: [...texts, 'contact_phone', 'is_primary'] as ColumnName<T>[] }),
  read: (context: Context, _name: string, sent: unknown, former: { number?: string }[] = []) =>
    readContacts(context, sent, undefined, optional || former.some(({ number }) => !number)),
})
