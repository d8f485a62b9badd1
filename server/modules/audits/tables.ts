import { integer, text } from 'drizzle-orm/pg-core'
import { json, table } from '../../core/columns'

/** Who changed what. It outlives all that it names, so it holds no references. */
export const audits = table(
  'audits',
  {
    user_id: integer(),
    /** The user's name at that time. */
    user_name: text(),
    api_client_id: integer(),
    event: text().notNull(),
    auditable_type: text().notNull(),
    auditable_id: integer().notNull(),
    /** Of a line of a document: the kind of the document, and its id under the name that the line has for it. */
    auditable: json<Record<string, unknown>>(),
    old_values: json<Record<string, unknown>>().notNull().default({}),
    new_values: json<Record<string, unknown>>().notNull().default({}),
  },
  { indexes: [['created_at'], ['user_id', 'id'], ['auditable_type', 'auditable_id']] },
)
