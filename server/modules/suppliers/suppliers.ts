/*
 * Defines the supplier resource: what can be written, searched, filtered, exported and deleted,
 * and by whom. A request is first limited to the suppliers in its scope, then checked, and files
 * are attached once the supplier has an id. Contacts are stored as lines of their own table, so
 * filters on them go through a subquery.
 */
import { carriers } from '@contract/carriers'
import { mayDeleteSupplier } from '@contract/suppliers'
import { eq, inArray, type SQL } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { asList } from '../../core/query'
import { forbidden, type FieldErrors } from '../../core/refusal'
import { during, enteredBy, matches, resource } from '../../core/resource'
import { faultOfCurrency } from '../common/exchange-rates'
import { contactCells, contactLines, digitsOf } from '../customers'
import { attachFiles } from '../files/record'
import { visibleSuppliers } from './access'
import { supplierRecord } from './record'
import { supplierContacts, suppliers } from './tables'

export const suppliersPath = 'modules/common/resources/suppliers'

const mostFiles = 3

/**
 * Turns a condition on contacts into one on suppliers. The subquery, unlike a join, lists a
 * supplier once even if several of his contacts match. Without a condition it returns undefined.
 */
const withContact = ({ db }: Context, found?: SQL) =>
  found && inArray(suppliers.id, db.select({ id: supplierContacts.supplier_id }).from(supplierContacts).where(found))

/**
 * The fields leave out member_id and user_id, so a request cannot choose who entered a supplier;
 * enteredBy fills in the member.
 */
export const supplierResource = resource(suppliersPath, supplierRecord, {
  fields: ['name', 'type', 'currency', 'area_id', 'location', 'commercial_record', 'tax_card', 'website', 'notes'],
  lines: { contacts: contactLines(supplierContacts, 'supplier_id') },
  search: ['name'],
  filters: ['type', 'area_id'],
  where: {
    contact_email: (text, context) => withContact(context, matches([supplierContacts.email], text)),
    // Only the digits are compared, so 01001234567 finds a number entered as 010 0123 4567. If
    // digitsOf leaves nothing, the text itself is searched for.
    phone_number: (text, context) =>
      withContact(context, matches([supplierContacts.number], digitsOf(String(text)) || text)),
    date_range: (range, context) => during(suppliers.created_at, range, context),
  },
  scope: visibleSuppliers,
  narrowed: 'member_id',
  // Everybody keeps the suppliers whom he has entered. Those of others have bank accounts that he could exchange.
  rights: {
    update: { all: [...carriers.suppliers.can] },
    delete: ['common_delete_suppliers', 'common_delete_all_suppliers'],
    export: 'common_export_suppliers',
  },
  sheet: [
    { key: 'member' },
    { key: 'name' },
    { key: 'contact_name', value: contactCells.contact_name },
    { key: 'contact_phone', value: contactCells.contact_phone },
    { key: 'contact_email', value: contactCells.contact_email },
    { key: 'website' },
    { key: 'location' },
    { key: 'area' },
    { key: 'tax_card' },
    { key: 'notes' },
    { key: 'type' },
    { key: 'currency' },
    { key: 'commercial_record' },
  ],
  rangedExport: 'GET',
  complete: enteredBy('member_id'),
  // The currency is checked only when it is sent. Its fault is returned first, so too many files
  // are reported only once the currency is right. Three files pass, a fourth is refused.
  async check(context, { currency }, before): Promise<FieldErrors | void> {
    const fault = currency && (await faultOfCurrency(context, currency, before))
    if (fault) return { currency: fault }
    if (asList(context.body.files_ids).length > mostFiles) return { files_ids: 'wrong' }
  },
  // The files are read from the body because files_ids is no column of the supplier, and they need
  // his id, which a new one has only now.
  async saved(context, { id }, body) {
    await attachFiles(context, { type: suppliers, id }, body.files_ids)
  },
  // The rights above let in whoever has one of the two delete keys; which suppliers that key
  // covers depends on who entered them, and is decided here for the single row. The contacts go
  // with it by cascade.
  async remove({ db, can, member }, supplier) {
    if (!mayDeleteSupplier(can, member?.id, supplier)) throw forbidden()
    await db.delete(suppliers).where(eq(suppliers.id, supplier.id))
  },
})
