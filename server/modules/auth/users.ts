import { sql } from 'drizzle-orm'
import { only, record, type RecordFrom } from '../../core/record'
import { picture } from '../files/record'
import { users } from './tables'

type Row = typeof users.$inferSelect

export const fullName = ({ first_name, last_name }: Pick<Row, 'first_name' | 'last_name'>) =>
  `${first_name} ${last_name}`.trim()

/** The same for use in a query that reads `users`. */
export const userName = sql<string>`concat_ws(' ', ${users.first_name}, ${users.last_name})`

export const userRecord = record(users, {
  name: (_, rows: Row[]) => rows.map(fullName),
  avatar: picture('avatar_id'),
  previewable_avatar: picture('avatar_id'),
})

const naming = ['id', 'first_name', 'last_name', 'name', 'avatar', 'previewable_avatar'] as const

export const shortUser = only(userRecord, naming)

/** The login of a customer or supplier, with the fields that members may see. */
export const portalUser = only(userRecord, [...naming, 'email', 'gender'])

export type User = RecordFrom<typeof userRecord>
