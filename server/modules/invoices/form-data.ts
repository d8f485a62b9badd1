import { settingDefinitions } from '@contract/settings'
import { and, eq } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { get } from '../../core/endpoint'
import { asId, asIds } from '../../core/query'
import { one } from '../../core/record'
import { countRows } from '../../core/totals'
import { pickableCustomers } from '../customers'
import { customers } from '../customers/tables'
import { shortItem } from '../items'
import { settings } from '../settings/tables'
import { settingRecord } from '../settings/values'
import { invoiceResource } from './invoices'
import { lastPaid } from './lines'
import { partsToBill, recentOf } from './repairs'
import { invoices } from './tables'

// What the form of a document asks the server for.

const definitions = settingDefinitions.filter(({ group }) => group === 'invoices')

/** The customer that the form has asked about, if the member may choose him. */
const askedCustomer = async (context: Context) => {
  const id = asId(context.query.customer_id) ?? 0
  const isOpen = and(eq(customers.id, id), pickableCustomers(context))
  return (await context.db.$count(customers, isOpen)) ? id : undefined
}

/** What a customer has last paid for a piece of each item. A credit note that gives back less lowers only the price. */
const lastPaidBy = get('modules/invoices/last-paid', async context => {
  const customer_id = await askedCustomer(context)
  if (!customer_id) return { data: {} }
  const sale = { customer_id, reference_id: null, invoice_date: now(context) }
  return { data: Object.fromEntries(await lastPaid(context, sale, asIds(context.query.items))) }
})

/** The parts that repairs of a customer have handed out, and that no invoice bills yet. */
const billableParts = get('modules/invoices/parts-to-bill', async context => {
  const customer_id = await askedCustomer(context)
  const found = customer_id ? await partsToBill()(context, customer_id, asId(context.query.invoice_id)) : []
  const parts = recentOf(context, found)
  const named = await one('item_id', () => shortItem)(context, parts)
  return { data: parts.map((part, at) => ({ ...part, item: named[at] })) }
})

/** The default values for a new document. Texts in two languages are sent as JSON text. */
const formData = get('modules/invoices/form-data', async context => {
  const stored = await settingRecord.select(context, eq(settings.group, 'invoices'))
  const default_settings = definitions.map(({ key, value: standard }) => {
    const { value = standard, files = [] } = stored.find(row => row.key === key) ?? {}
    return { key, value: value && typeof value === 'object' ? JSON.stringify(value) : value, files }
  })
  const series = await invoiceResource.listed({ ...context, query: { type: context.query.type ?? 'invoices' } })
  return { default_settings, totalInvoices: await countRows(context, invoices, series) }
})

export default [formData, lastPaidBy, billableParts]
