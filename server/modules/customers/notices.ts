import { atOnce, type Context } from '../../core/context'
import { filled } from '../../core/texts'
import { notifyMembers } from '../common/notify'
import { texts } from './texts'

/**
 * Tells a member that he has got customers, unless he has taken them himself. One notice tells of all that he gets at once,
 * also from a spreadsheet.
 */
export const tellGiven = (context: Context, member_id: number, names: string[]) => {
  const { member, tenant } = context
  if (member_id === member?.id) return
  for (const name of names)
    atOnce(context, `customers given to ${member_id}`, name, all =>
      notifyMembers(context, [member_id], {
        body: filled(all.length > 1 ? texts.given_many : texts.given_one, {
          member: member?.name ?? tenant.name,
          customer: all[0],
          count: all.length,
        }),
        action: { route: 'resources_customers' },
      }),
    )
}
