import { and, eq, sql } from 'drizzle-orm'
import { handsOver, handsOverRecords } from '../team/handover'
import { projectRecord } from './projects'
import { assignees, projects, tasks } from './tables'
import { hasReminder } from './time'

/** Somebody has to be told when the budget of a project is used. All other projects stay with whoever has made them. */
handsOverRecords(projectRecord, 'member_id', () => and(hasReminder, eq(projects.archived, false)))

/** Tasks that are still to be done get the colleague in place of the member. */
handsOver(assignees.member_id, async ({ db }, from, to) => {
  const open = sql`member_id = ${from} and task_id in (select id from ${tasks} where completed_at is null and not archived)`
  await db.execute(sql`
    insert into ${assignees} (task_id, member_id) select task_id, ${to}::int from ${assignees} where ${open}
    on conflict do nothing`)
  await db.execute(sql`delete from ${assignees} where ${open}`)
})
