import { record, type RecordFrom } from '../../core/record'
import { users } from './tables'

type Row = typeof users.$inferSelect

export const userRecord = record(users, {
  name: (_, rows: Row[]) => rows.map(row => `${row.first_name} ${row.last_name}`.trim()),
})

export type User = RecordFrom<typeof userRecord>
