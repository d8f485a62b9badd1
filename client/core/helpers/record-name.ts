import { branchNumber } from '@contract/branch-number'
import { invoiceNumber, invoiceTypes } from '@contract/invoices'
import { listed, localName } from '../i18n'

type Named = Record<string, any>

const ownNames = ['name', 'company_name', 'company', 'title', 'subject', 'label', 'code']
const others = ['customer', 'supplier', 'member', 'item', 'user']

const textOf = (name: unknown) => (name && typeof name === 'object' ? localName(name) : String(name ?? ''))

const numberOf = (record: Named) => {
  if (!record.display_id) return record.id
  return (invoiceTypes.includes(record.type) ? invoiceNumber : branchNumber)(
    record as Parameters<typeof branchNumber>[0],
  )
}

/** The name of any record for people: its own name, or else its number and the person or thing that it is about. */
export const recordName = (record: Named): string => {
  const own = ownNames.map(field => textOf(record[field])).find(Boolean)
  if (own) return own
  const about = others.map(field => record[field] && recordName(record[field])).find(Boolean)
  return about ? `#${numberOf(record)} ${about}` : ''
}

const mostNamed = 3

/** "Chair, Desk, Lamp +4" */
export const recordNames = (records: Named[], count = records.length) => {
  const names = records.slice(0, mostNamed).map(recordName).filter(Boolean)
  const more = count - names.length
  return [listed(names), more > 0 && count > 1 && `+${more}`].filter(Boolean).join(' ')
}
