import { integer, text } from 'drizzle-orm/pg-core'
import { json, table } from '../../core/columns'

/** Who changed what. It has no references, because it must outlive all records that it names. */
export const audits = table(
  'audits',
  {
    user_id: integer(),
    /** The user's name at the time of the change. */
    user_name: text(),
    api_client_id: integer(),
    event: text().notNull(),
    auditable_type: text().notNull(),
    auditable_id: integer().notNull(),
    /** For a line of a document: the kind of the document, and its id under the line's own name for it. */
    auditable: json<Record<string, unknown>>(),
    old_values: json<Record<string, unknown>>().notNull().default({}),
    new_values: json<Record<string, unknown>>().notNull().default({}),
  },
  { indexes: [['created_at'], ['user_id', 'id'], ['auditable_type', 'auditable_id']] },
)
