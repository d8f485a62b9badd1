import { text } from 'drizzle-orm/pg-core'
import { ref, table } from '../../core/columns'
import { members } from '../team/tables'

/** Whether a member confirmed that he was there when asked in the middle of an hour. `created_at` says when. */
export const activityTracks = table(
  'activity_tracks',
  {
    member_id: ref(() => members, 'cascade').notNull(),
    status: text({ enum: ['confirmed', 'missed'] }).notNull(),
  },
  { indexes: [['member_id', 'created_at']] },
)
