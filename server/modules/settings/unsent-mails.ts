import { and, eq, gt } from 'drizzle-orm'
import { callers } from '../../core/callers'
import { takeTurns, type Context } from '../../core/context'
import { beginningOf, storable } from '../../core/query'
import { filled } from '../../core/texts'
import { notify, storedAction } from '../common/notify'
import { notifications } from '../common/tables'
import { texts } from './texts'

/** Opens the settings of the mail provider. */
const action = { route: 'app_settings_group', params: { groupName: 'third-party' } }

const hour = 3_600_000

/** Most characters of the reason that he reads. Some mail servers answer with a whole page. */
const longestReason = 300

/** Tells the owner that mails do not leave. A campaign may have thousands of them, so he hears it once an hour at most. */
export const tellOwner = async (context: Context, reason: string) => {
  await takeTurns(context, 'telling of unsent mails')
  const owner = await callers().ownerUserId(context)
  if (!owner) return
  const told = and(
    eq(notifications.user_id, owner),
    eq(notifications.action, storedAction(action)),
    gt(notifications.created_at, new Date(Date.now() - hour)),
  )
  if (await context.db.$count(notifications, told)) return
  const beginning = beginningOf(storable(reason), longestReason)
  await notify(context, [owner], { body: filled(texts.mails_do_not_leave, { reason: beginning }), action })
}
