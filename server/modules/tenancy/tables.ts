import { text } from 'drizzle-orm/pg-core'
import { centralTable, list, moment, ref, table } from '../../core/columns'
import { users } from '../auth/tables'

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
  },
  { unique: [['subdomain'], ['public_key']] },
)

export type Tenant = typeof tenants.$inferSelect

/** Which needs of the apps have been met for the company. */
export const metNeeds = table('met_needs', { name: text().notNull() }, { unique: [['name']] })

/** What went wrong in people's browsers. */
export const clientLogs = table('client_logs', {
  user_id: ref(() => users, 'set null'),
  content: text().notNull(),
})
