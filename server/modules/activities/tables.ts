import { text } from 'drizzle-orm/pg-core'
import { ref, table } from '../../core/columns'
import { members } from '../team/tables'

/** Whether a member who was asked in the middle of an hour confirmed to be there. `created_at` tells when. */
export const activityTracks = table(
  'activity_tracks',
  {
    member_id: ref(() => members, 'cascade').notNull(),
    status: text({ enum: ['confirmed', 'missed'] }).notNull(),
  },
  { indexes: [['member_id', 'created_at']] },
)
