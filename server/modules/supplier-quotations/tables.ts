import { text } from 'drizzle-orm/pg-core'
import { money, ref, table } from '../../core/columns'
import { projects } from '../projects/tables'
import { suppliers } from '../suppliers/tables'
import { members } from '../team/tables'

/** The price that a supplier asks for his part of a project. */
export const supplierQuotations = table(
  'supplier_quotations',
  {
    member_id: ref(() => members, 'set null'),
    supplier_id: ref(() => suppliers).notNull(),
    project_id: ref(() => projects),
    price: money().notNull(),
    currency: text().notNull(),
    notes: text(),
  },
  { indexes: [['created_at']] },
)
