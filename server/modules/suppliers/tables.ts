/*
 * Declares the tables of suppliers and their contacts. A supplier must have an area and a
 * currency, but outlives the user and the member he is linked to: both links become null when
 * these are deleted.
 */
import { modelClass } from '@contract/models'
import { text } from 'drizzle-orm/pg-core'
import { code, ref, table } from '../../core/columns'
import { users } from '../auth/tables'
import { areas } from '../common/tables'
import { contactColumns } from '../customers/tables'
import { members } from '../team/tables'

export const suppliers = table(
  'suppliers',
  {
    name: text().notNull(),
    type: text({ enum: ['products', 'services'] })
      .notNull()
      .default('products'),
    currency: text().notNull(),
    area_id: ref(() => areas).notNull(),
    location: text(),
    commercial_record: text(),
    tax_card: code(),
    website: text(),
    notes: text(),
    user_id: ref(() => users, 'set null'),
    /** The member who has entered the supplier. */
    member_id: ref(() => members, 'set null'),
  },
  { model: modelClass.supplier },
)

/**
 * Contacts belong to one supplier and are deleted with him. Their other columns are shared with
 * customers, so a change there reaches both.
 */
export const supplierContacts = table('supplier_contacts', {
  supplier_id: ref(() => suppliers, 'cascade').notNull(),
  ...contactColumns(),
})
