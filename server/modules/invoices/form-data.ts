import { settingDefinitions } from '@contract/settings'
import { eq } from 'drizzle-orm'
import { get } from '../../core/endpoint'
import { countRows } from '../../core/totals'
import { settings } from '../settings/tables'
import { settingRecord } from '../settings/values'
import { invoiceResource } from './invoices'
import { invoices } from './tables'

const definitions = settingDefinitions.filter(({ group }) => group === 'invoices')

/** The default values for a new document. Texts in two languages are sent as JSON text. */
export default get('modules/invoices/form-data', async context => {
  const stored = await settingRecord.select(context, eq(settings.group, 'invoices'))
  const default_settings = definitions.map(({ key, value: standard }) => {
    const { value = standard, files = [] } = stored.find(row => row.key === key) ?? {}
    return { key, value: value && typeof value === 'object' ? JSON.stringify(value) : value, files }
  })
  const series = await invoiceResource.listed({ ...context, query: { type: context.query.type ?? 'invoices' } })
  return { default_settings, totalInvoices: await countRows(context, invoices, series) }
})
