import { integer, text } from 'drizzle-orm/pg-core'
import { moment, ref, table } from '../../core/columns'
import { members } from '../team/tables'

/** The times during which members worked on a record. */
export const timers = table(
  'timers',
  {
    target_type: text().notNull(),
    target_id: integer().notNull(),
    member_id: ref(() => members).notNull(),
    started_at: moment().notNull(),
    stopped_at: moment(),
    /** In seconds. Empty while the timer runs. */
    duration: integer(),
    started_location: text(),
    stopped_location: text(),
  },
  { indexes: [['target_type', 'target_id']] },
)
