import { integer, text } from 'drizzle-orm/pg-core'
import { centralTable, list, moment } from '../../core/columns'

export const tenants = centralTable(
  'tenants',
  {
    subdomain: text().notNull(),
    public_key: text().notNull(),
    name: text().notNull(),
    state: text({ enum: ['pending', 'installing', 'installed'] })
      .notNull()
      .default('installed'),
    /** Keys of the enabled apps. */
    apps: list(),
    maintenance_until: moment(),
    owner_id: integer(),
  },
  { unique: [['subdomain'], ['public_key']] },
)

export type Tenant = typeof tenants.$inferSelect
