/*
 * Defines a check on the stored data: timers, comments and approvals must not point to a task that
 * is gone.
 */
import { sql, type SQL } from 'drizzle-orm'
import { kindOf } from '../../core/columns'
import { defineProof, none } from '../../testing/proof'
import { tasks } from './tables'

/**
 * These tables name their target by a type and an id, so both columns are passed in for each
 * table.
 */
const ofLostTask = (table: string, type: string, id: string): SQL =>
  sql`select ${sql.identifier(id)} from ${sql.identifier(table)}
    where ${sql.identifier(type)} = ${kindOf(tasks)} and ${sql.identifier(id)} not in (select id from ${tasks})`

export default defineProof({
  invariants: {
    'time, comments and approvals have gone with their tasks': none(sql`
      ${ofLostTask('timers', 'target_type', 'target_id')}
      union all ${ofLostTask('member_comments', 'commentable_type', 'commentable_id')}
      union all ${ofLostTask('approvals', 'approvable_type', 'approvable_id')}`),
  },
})
