import { json, ref, table } from '../../core/columns'
import type { Position } from '../../core/places'
import { members } from '../team/tables'

/** The positions of members over time. */
export const memberLocationRecords = table(
  'member_location_records',
  { member_id: ref(() => members, 'cascade').notNull(), coords: json<Position>().notNull() },
  { indexes: [['member_id', 'created_at']] },
)
