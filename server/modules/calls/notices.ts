import { onEventOf } from '../../core/events'
import { filled } from '../../core/texts'
import { notifyMembers } from '../common/notify'
import { calls } from './tables'
import { texts } from './texts'

/** Tells a member when he is assigned to a colleague's call, because its follow-up is now his task. */
onEventOf(calls, async (context, { name, record, fullRecord, changes }) => {
  if (name !== 'created' && !changes.assigned_member_id) return
  const { id, assigned_member_id: member } = record
  if (!member || member === context.member?.id) return
  const given = { id, customer: fullRecord.customer.company_name, member: context.member?.name ?? context.tenant.name }
  await notifyMembers(context, [member], {
    body: filled(texts.handed_over, given),
    action: { modal: 'CrmCallNotificationForm', context: id },
  })
})
