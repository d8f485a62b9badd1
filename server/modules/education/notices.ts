/*
 * Decides whether saved sessions are worth a notice and sends one per coming session to the
 * students concerned. The first saved session is compared with its earlier state, past ones are
 * dropped, and the remaining ids are used to look up the users.
 */
import { clockText, onClock } from '@contract/time-zones'
import type { Context } from '../../core/context'
import { companyTimeZone, now } from '../../core/dates'
import { filled } from '../../core/texts'
import { notify } from '../common/notify'
import { studentsToTell } from './access'
import type { SessionRow } from './tables'
import { texts } from './texts'

/**
 * Tells students about future sessions that are new for them or have been moved. For several sessions, a student is
 * told only about his first.
 */
export const tellOfSessions = async (context: Context, saved: SessionRow[], before?: SessionRow) => {
  const [session] = saved
  // Dates are compared by their milliseconds, because two Date objects with the same time are
  // still unequal under `!==`.
  const hasMoved =
    before &&
    (before.starts_at.getTime() !== session.starts_at.getTime() ||
      before.ends_at.getTime() !== session.ends_at.getTime())
  // A session that goes to another student or group is new to those who now attend it.
  const isNew = !before || before.student_id !== session.student_id || before.group_id !== session.group_id
  const coming = saved.filter(({ starts_at }) => starts_at > now(context))
  if (!coming.length || !(isNew || hasMoved)) return

  const timeZone = await companyTimeZone()(context)
  // Collects users by session: the pairs (user 5, session 1) and (user 7, session 1) become 1 →
  // [5, 7].
  const told = new Map<number, number[]>()
  for (const { user_id, session_id } of await studentsToTell(
    context,
    coming.map(({ id }) => id),
  ))
    told.set(session_id, [...(told.get(session_id) ?? []), user_id])
  for (const { id, name, starts_at } of coming) {
    const { day, minutes } = onClock(starts_at, timeZone)
    // If both the group and the time have changed, the text for a planned session wins, as its
    // readers never knew the old time.
    const body = filled(isNew ? texts.session_planned : texts.session_moved, {
      session: `${name}, ${day} ${clockText(minutes)}`,
    })
    await notify(context, told.get(id) ?? [], {
      body,
      action: { modal: 'LmsSessionNotification', context: id },
    })
  }
}
