/*
 * Connects the shared comment threads with tasks. One part registers who is concerned by a comment
 * on a task, the other serves the thread below the path of a task and translates between the field
 * names of this path and the columns of the shared comment table.
 */
import { modelClass } from '@contract/models'
import { eq } from 'drizzle-orm'
import { reshaped } from '../../core/asking'
import type { Context } from '../../core/context'
import type { Endpoint } from '../../core/endpoint'
import { defineThread, threadAt, type MemberComment } from '../team/comments'
import type { memberComments } from '../team/tables'
import { approvalOf } from '../approvals/record'
import { peopleNamed } from './people'
import { assignees, tasks } from './tables'
import { taskResource } from './tasks'

const type = modelClass.task

defineThread(type, {
  modal: 'TmTaskCommentNotification',
  // Collects the member stored on the task, the assigned members and the approvers. Without an
  // approval the last part is empty. Somebody in two of these roles is in the list twice.
  async concerned(context, id) {
    const [{ member_id }] = await context.db.select().from(tasks).where(eq(tasks.id, id))
    const [approval] = await approvalOf(type)(context, [{ id }], [])
    const assigned = await peopleNamed(context, assignees, eq(assignees.task_id, id))
    return [member_id, ...assigned, ...(approval?.approvers ?? []).map(approver => approver.id)]
  },
})

type Row = typeof memberComments.$inferSelect

export type TaskComment = MemberComment & { task_id: number; comment: string }

const thread = threadAt(
  'modules/tm/tasks/{task_id}/comments',
  async context => {
    // The thread gets its id from the loaded task, not straight from the path.
    const { id } = await taskResource.row(context, context.params.task_id)
    return { commentable_type: type, commentable_id: id }
  },
  {
    fields: {
      task_id: (_: Context, rows: Row[]) => rows.map(({ commentable_id }) => commentable_id),
      comment: (_: Context, rows: Row[]) => rows.map(({ body }) => body),
    },
    sendsAllFiles: true,
  },
)

/** The text is sent in the field `comment`. */
const sentAsComment = (endpoint: Endpoint): Endpoint => ({
  ...endpoint,
  // The new `body` is written after the other sent fields, so it replaces a `body` that the caller
  // sent himself.
  answer: context =>
    endpoint.answer({
      ...context,
      body: reshaped(context.body, ({ comment, ...sent }) => ({ ...sent, body: comment })),
    }),
})

export default thread.served({ create: sentAsComment, update: sentAsComment, updateField: false })
