import { quotationResults } from '@contract/crm'
import { inArray, or, sql } from 'drizzle-orm'
import { defineApp } from '../../core/app-module'
import { followUpLists } from '../calls'
import { calls } from '../calls/tables'
import { eitherApp } from './access'
import './handover'
import './notices'
import quotations from './quotations'
import reports from './reports'
import { sample } from './seed'
import { customerQuotations } from './tables'
import { fieldNames } from './texts'

// What apps further up use of the quotations.
export { quotations } from './facts'

/** The call asks for a quotation, is a follow-up for one, or a quotation was created from it. */
const aboutQuotation = or(
  inArray(calls.result, quotationResults),
  sql`${calls.id} in (select ${customerQuotations.call_id} from ${customerQuotations})`,
)

const endpoints = [...quotations, ...reports, ...followUpLists('customer-quotations', aboutQuotation, eitherApp)]

export default defineApp({ endpoints, sample, fieldNames })
