import { atOnce, type Context } from '../../core/context'
import { filled } from '../../core/texts'
import { notifyMembers } from '../common/notify'
import { texts } from './texts'

const ofCustomers = { one: texts.given_one, many: texts.given_many, route: 'resources_customers' }

/**
 * Tells a member that he has got customers or leads, unless he has taken them himself. One notice tells of all that he gets
 * at once, also from a spreadsheet.
 */
export const tellGiven = (
  context: Context,
  member_id: number,
  names: string[],
  { one, many, route }: typeof ofCustomers = ofCustomers,
) => {
  const { member, tenant } = context
  if (member_id === member?.id) return
  for (const name of names)
    atOnce(context, `${route} given to ${member_id}`, name, all =>
      notifyMembers(context, [member_id], {
        body: filled(all.length > 1 ? many : one, {
          member: member?.name ?? tenant.name,
          name: all[0],
          count: all.length,
        }),
        action: { route },
      }),
    )
}
