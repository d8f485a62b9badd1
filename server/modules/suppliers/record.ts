/*
 * Shapes suppliers for reading, in a short form for use inside documents and a full one for the
 * supplier resource. The full form spreads the fields of the short one, so the order of contacts
 * and the address derived from it are the same in both.
 */
import { asc, desc } from 'drizzle-orm'
import { many, one, record, type RecordFrom } from '../../core/record'
import { portalUser } from '../auth/users'
import { areaRecord } from '../common/areas'
import { attachedFiles } from '../files/record'
import { shortMember } from '../team/members'
import { supplierContacts, suppliers } from './tables'

const contactRecord = record(supplierContacts)

/** A supplier inside documents. The primary contact comes first, and the address is taken from it. */
export const shortSupplier = record(suppliers, {
  contacts: many(
    () => contactRecord,
    'supplier_id',
    ({ is_primary, id }) => [desc(is_primary), asc(id)],
  ),
  // Works on the contacts loaded for the field above. Without any contact, or if the first has no
  // address, it gives null.
  address: (_context, _rows, records) => records.map(({ contacts }): string | null => contacts[0]?.address ?? null),
})

export const supplierRecord = record(suppliers, {
  ...shortSupplier.fields,
  area: one('area_id', () => areaRecord),
  member: one('member_id', () => shortMember),
  user: one('user_id', () => portalUser),
  files: attachedFiles(suppliers),
})

export type Supplier = RecordFrom<typeof supplierRecord>
