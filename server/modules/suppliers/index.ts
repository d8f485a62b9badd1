import { mayDeleteSupplier } from '@contract/suppliers'
import { eq, inArray, type SQL } from 'drizzle-orm'
import { defineApp } from '../../core/app-module'
import type { Context } from '../../core/context'
import { asList } from '../../core/query'
import { forbidden, type FieldErrors } from '../../core/refusal'
import { during, matches, resource } from '../../core/resource'
import { isCurrency } from '../common/exchange-rates'
import { contactLines } from '../customers/contacts'
import { attachFiles } from '../files/record'
import { visibleSuppliers } from './access'
import './account'
import importSuppliers from './import'
import { supplierRecord } from './record'
import { sample } from './seed'
import { supplierContacts, suppliers } from './tables'

const mostFiles = 3

const withContact = ({ db }: Context, found?: SQL) =>
  found && inArray(suppliers.id, db.select({ id: supplierContacts.supplier_id }).from(supplierContacts).where(found))

/** However a number begins at home, abroad it does not begin with a zero. */
const digitsOf = (typed: unknown) => String(typed).replace(/\D/g, '').replace(/^0+/, '') || String(typed)

const endpoints = [
  ...resource('modules/common/resources/suppliers', supplierRecord, {
    fields: ['name', 'type', 'currency', 'area_id', 'location', 'commercial_record', 'tax_card', 'website', 'notes'],
    lines: { contacts: contactLines(supplierContacts, 'supplier_id') },
    search: ['name'],
    filters: ['type', 'area_id'],
    where: {
      contact_email: (text, context) => withContact(context, matches([supplierContacts.email], text)),
      phone_number: (text, context) => withContact(context, matches([supplierContacts.number], digitsOf(text))),
      date_range: (range, context) => during(suppliers.created_at, range, context),
    },
    scope: visibleSuppliers,
    rights: { delete: ['common_delete_suppliers', 'common_delete_all_suppliers'], export: 'common_export_suppliers' },
    sheet: [
      { key: 'member' },
      { key: 'name' },
      { key: 'contact_name', value: ({ contacts }) => contacts[0]?.name },
      { key: 'contact_phone', value: ({ contacts }) => contacts[0]?.contact_phone.value },
      { key: 'contact_email', value: ({ contacts }) => contacts[0]?.email },
      ...['website', 'location', 'area', 'tax_card', 'notes'].map(key => ({ key })),
    ],
    rangedExport: 'GET',
    async check(context, values, before): Promise<FieldErrors | void> {
      if (!before) values.member_id = context.member!.id
      if (values.currency && !(await isCurrency(context, values.currency))) return { currency: 'wrong' }
      if (asList(context.body.files_ids).length > mostFiles) return { files_ids: 'wrong' }
    },
    async saved(context, { id }, body) {
      await attachFiles(context, { type: suppliers, id }, body.files_ids)
    },
    async remove({ db, can, member }, supplier) {
      if (!mayDeleteSupplier(can, member?.id, supplier)) throw forbidden()
      await db.delete(suppliers).where(eq(suppliers.id, supplier.id))
    },
  }),
  importSuppliers,
]

export default defineApp({ endpoints, sample })
