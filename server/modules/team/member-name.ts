import { sql, type SQLWrapper } from 'drizzle-orm'
import { users } from '../auth/tables'
import { userName } from '../auth/users'
import { members } from './tables'

/** The name of a member for use inside a query. All names are read once, however many rows need one. */
export const memberName = (id: SQLWrapper) => sql<string | null>`((
  select jsonb_object_agg(${members.id}, ${userName})
  from ${members} join ${users} on ${users.id} = ${members.user_id}) ->> (${id})::text)`
