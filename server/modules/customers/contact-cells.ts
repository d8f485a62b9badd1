import { westernDigits } from '@contract/values'
import { plainNumber } from './contacts'
import type { Contact } from './record'

type Listed = Pick<Contact, 'is_primary' | 'name' | 'contact_phone' | 'email' | 'job_title'>

/** The primary contact comes first. Contacts are separated by commas, so commas inside them are removed. */
const cellOf =
  (value: (contact: Listed) => string | null) =>
  ({ contacts = [] }: { contacts?: Listed[] }) => {
    const texts = contacts
      .toSorted((a, b) => Number(b.is_primary) - Number(a.is_primary))
      .map(contact => value(contact) ?? '')
    return texts.length > 1
      ? texts
          .map(text => text.replace(/[,،]/g, ' '))
          .join(', ')
          .replace(/(?<!, )(, )+$/, '')
      : texts[0]
  }

/** How a spreadsheet stores all contacts of a customer or supplier in one row. */
export const contactCells = {
  contact_name: cellOf(({ name }) => name),
  contact_phone: cellOf(({ contact_phone }) => plainNumber(contact_phone.value, contact_phone.country)),
  contact_email: cellOf(({ email }) => email),
  job_title: cellOf(({ job_title }) => job_title),
}

/**
 * People separate several numbers in a cell by commas, semicolons, slashes, dashes or line breaks. Between fewer than
 * seven digits a slash or dash belongs to the number, as behind an area code.
 */
const signs = /[,،;؛|]|\r?\n|\s\/\s|[/–-](?=\s*[+(]?(?:\d\s?){7})(?<=(?:\d\s?){7}[/–-])/
/** Between numbers that have dashes themselves: "0100-123-4567 - 0111-123-4567". */
const betweenDashed = /(?:\/|\s[–-]\s)(?=[\s+(]*(?:\d[\s().-]*){8})(?<=(?:\d[\s().-]*){8}[/–-]\s?)/
const separators = new RegExp([signs, betweenDashed].map(({ source }) => source).join('|'))
/** A number has at most fifteen digits, so a space with eight on both sides stands between two of them. */
const numberBeforeSpace = /(\d(?:[\s().-]*\d){7,14}?)\s+(?=\+|\(?0[1-9]|\d{8})(?=[+(]*(?:\d[\s().-]*){8})/g

const entriesIn = (cell: string) =>
  cell
    .split(separators)
    .flatMap(entry => entry.replace(numberBeforeSpace, '$1\n').split('\n'))
    .map(entry => entry.trim())

/**
 * Makes one contact for each number. A contact without a name gets the name of the first one, or else the given one.
 */
export const contactsIn = (cells: Partial<Record<keyof typeof contactCells, string>>, otherwise?: string) => {
  const numbers = entriesIn(westernDigits(cells.contact_phone ?? '')).filter(Boolean)
  const [names, emails, jobs] = [cells.contact_name, cells.contact_email, cells.job_title].map((cell = '') =>
    numbers.length > 1 ? entriesIn(cell) : [cell],
  )
  return (numbers.length ? numbers : ['']).map((contact_phone, index) => ({
    contact_phone,
    name: names[index] || names[0] || otherwise,
    email: emails[index],
    job_title: jobs[index],
  }))
}
