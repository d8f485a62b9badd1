import { text } from 'drizzle-orm/pg-core'
import { ref, table } from '../../core/columns'
import { users } from '../auth/tables'

/** Errors in people's browsers. */
export const clientLogs = table('client_logs', {
  user_id: ref(() => users, 'set null'),
  content: text().notNull(),
})
