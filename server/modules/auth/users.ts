import { only, record, type RecordFrom } from '../../core/record'
import { picture } from '../files/record'
import { users } from './tables'

type Row = typeof users.$inferSelect

export const fullName = ({ first_name, last_name }: Row) => `${first_name} ${last_name}`.trim()

export const userRecord = record(users, {
  name: (_, rows: Row[]) => rows.map(fullName),
  avatar: picture('avatar_id'),
  previewable_avatar: picture('avatar_id'),
})

export const shortUser = only(userRecord, ['id', 'first_name', 'last_name', 'name', 'avatar', 'previewable_avatar'])

export type User = RecordFrom<typeof userRecord>
