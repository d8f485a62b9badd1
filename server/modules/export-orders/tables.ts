import { modelClass } from '@contract/models'
import { text } from 'drizzle-orm/pg-core'
import { json, ref, secret, table } from '../../core/columns'
import { members } from '../team/tables'

export const exportOrders = table('export_orders', {
  model: text({ enum: [modelClass.customer] }).notNull(),
  status: text({ enum: ['pending', 'completed', 'failed'] })
    .notNull()
    .default('pending'),
  /** The file holds what this member sees. */
  member_id: ref(() => members, 'set null'),
  /** Under which the file is kept. */
  slug: secret(text()).notNull(),
})

/** The rows that have been read so far, until the file is written. */
export const exportParts = table('export_parts', {
  order_id: ref(() => exportOrders, 'cascade').notNull(),
  rows: json<Record<string, unknown>[]>().notNull(),
})
