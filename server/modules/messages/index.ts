/*
 * Joins the mail and SMS endpoints with an export of chosen customers into one app, and passes on
 * the helpers other apps use. The export finds its customers through the same chosenAudience as
 * the bulk messages, so one rule decides who may be chosen.
 */
import { defineApp } from '../../core/app-module'
import type { Context } from '../../core/context'
import { post } from '../../core/endpoint'
import { chosenColumns, exportRows } from '../../core/export'
import { customerRecord, customerSheet } from '../customers'
import { chosenAudience } from './audience'
import mail from './mail'
import { sample } from './seed'
import sms from './sms'
import { fieldNames } from './texts'

// What other apps use.
export { addressees, askingBy, eachAddressOnce, filteredAudience, type Addressee } from './audience'
export { faultOfAddresses } from './composition'
export { longestSms, sendSms } from './sms'

const exportChosen = async (context: Context) => {
  // Ids and columns may come in the query or in the body. Where both hold the same key the body
  // wins, as it is spread last.
  const asked = { ...context.query, ...context.body }
  const { audience } = await chosenAudience(context, asked.customer_ids)
  const columns = chosenColumns(await customerSheet(context), asked.columns)
  return exportRows(context, columns, await customerRecord.select(context, audience))
}

const endpoints = [
  ...mail,
  ...sms,
  post('modules/common/resources/customers/bulk-export', exportChosen, { can: 'common_export_customers' }),
]

export default defineApp({ endpoints, sample, fieldNames })
