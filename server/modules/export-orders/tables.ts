import { modelClass } from '@contract/models'
import { text } from 'drizzle-orm/pg-core'
import { json, ref, secret, table } from '../../core/columns'
import { members } from '../team/tables'

export const exportOrders = table('export_orders', {
  model: text({ enum: [modelClass.customer] }).notNull(),
  status: text({ enum: ['pending', 'completed', 'failed'] })
    .notNull()
    .default('pending'),
  /** The file contains only what this member may see. */
  member_id: ref(() => members, 'set null'),
  /** The name of the stored file. */
  slug: secret(text()).notNull(),
})

/** The rows that have been read so far. They are kept until the file is written. */
export const exportParts = table('export_parts', {
  order_id: ref(() => exportOrders, 'cascade').notNull(),
  rows: json<Record<string, unknown>[]>().notNull(),
})
