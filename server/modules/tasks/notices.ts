import { eq, inArray } from 'drizzle-orm'
import { kindOf } from '../../core/columns'
import { filled, say } from '../../core/texts'
import { askForApproval } from '../approvals/record'
import { notify } from '../common/notify'
import { members } from '../team/tables'
import { tasks } from './tables'
import { texts } from './texts'

askForApproval(kindOf(tasks), async (context, id, approvers) => {
  const [{ name }] = await context.db.select({ name: tasks.name }).from(tasks).where(eq(tasks.id, id))
  const told = await context.db.select({ user_id: members.user_id }).from(members).where(inArray(members.id, approvers))
  await notify(
    context,
    told.map(({ user_id }) => user_id),
    {
      body: say(context.locale, filled(texts.waits_for_approval, { task: name })),
      action: { route: 'tm_task_view', params: { task_id: id } },
    },
  )
})
