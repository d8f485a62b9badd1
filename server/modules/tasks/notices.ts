/*
 * Registers how approvers learn that a task waits for them: a notification with its name that
 * leads to the task.
 */
import { modelClass } from '@contract/models'
import { eq } from 'drizzle-orm'
import { filled } from '../../core/texts'
import { askForApproval } from '../approvals/turns'
import { notifyMembers } from '../common/notify'
import { tasks } from './tables'
import { texts } from './texts'

askForApproval(modelClass.task, async (context, id, approvers) => {
  // Expects that the task still exists; without a row the destructuring throws.
  const [{ name }] = await context.db.select({ name: tasks.name }).from(tasks).where(eq(tasks.id, id))
  await notifyMembers(context, approvers, {
    body: filled(texts.waits_for_approval, { task: name }),
    action: { route: 'tm_task_view', params: { task_id: id } },
  })
})
