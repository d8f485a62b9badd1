/*
 * Turns the search parameters of a quotation list into SQL conditions. What lies in other tables,
 * such as lines, contacts and approvals, is matched by quotation id in a subquery, so a quotation
 * with several matching lines is still listed once.
 */
import { modelClass } from '@contract/models'
import { plainPhoneNumber } from '@contract/values'
import { inArray, notInArray, or, sql, type SQL } from 'drizzle-orm'
import { during, matches, type ResourceOptions } from '../../core/resource'
import { approvedRecords } from '../approvals/record'
import { approvals } from '../approvals/tables'
import { digitsOf } from '../customers'
import { inCategories } from '../items'
import { items } from '../items/tables'
import { quotationContacts, quotationItems as lines, customerQuotations as quotations } from './tables'

const type = modelClass.customerQuotation

/**
 * Passes a missing condition on instead of building a subquery around nothing. The left join keeps
 * lines without an item, which can still match by their own brand or code.
 */
const withLine = (found?: SQL) =>
  found &&
  sql`${quotations.id} in (
    select ${lines.quotation_id} from ${lines} left join ${items} on ${items.id} = ${lines.item_id} where ${found})`

export const quotationFilters: ResourceOptions['where'] = {
  date_range: (range, context) => during(quotations.created_at, range, context),
  accepted_date_range: (range, context) => during(quotations.accepted_at, range, context),
  approved_date_range(range, context) {
    const when = during(approvals.approved_at, range, context)
    return when && inArray(quotations.id, approvedRecords(context, type, when))
  },
  // A state other than these two gives no condition at all, rather than an empty list.
  approval(state, context) {
    const among = state === 'approved' ? inArray : state === 'not_approved' ? notInArray : undefined
    return among?.(quotations.id, approvedRecords(context, type))
  },
  item_brand: text => withLine(matches([lines.brand], text)),
  item_code: text => withLine(matches([lines.code, items.code], text)),
  item_category_id: (ids, context) => withLine(inCategories(items.category_id, ids, context)),
  phone_number(phone) {
    const typed = plainPhoneNumber(phone) ?? ''
    // Falls back to the typed text if digitsOf leaves nothing of it. The same digits are then
    // sought in the client's own phone and in the numbers of the contacts.
    const digits = digitsOf(typed) || typed
    const ofContact = matches([quotationContacts.number], digits)
    return (
      ofContact &&
      or(
        matches([quotations.client_phone], digits),
        sql`${quotations.id} in (select quotation_id from ${quotationContacts} where ${ofContact})`,
      )
    )
  },
}
