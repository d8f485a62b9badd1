import { inBackground, type Context } from '../../core/context'
import { filled } from '../../core/texts'
import { notifyMembers } from '../common/notify'
import { texts } from './texts'

/** The names of customers whom members get in transactions that have not ended yet. */
const given = new WeakMap<Context['db'], Map<number, string[]>>()

/**
 * Tells a member that he has got customers, unless he has taken them himself. One notice tells of all that he gets at once,
 * also from a spreadsheet.
 */
export const tellGiven = (context: Context, member_id: number, names: string[]) => {
  const { db, member, tenant } = context
  if (!names.length || member_id === member?.id) return
  const known = given.get(db)
  const all = known ?? new Map<number, string[]>()
  all.set(member_id, [...(all.get(member_id) ?? []), ...names])
  if (known) return
  given.set(db, all)
  const giver = member?.name ?? tenant.name
  context.afterCommit(() =>
    inBackground(context, async inside => {
      for (const [to, customers] of all) {
        const words = { member: giver, customer: customers[0], count: customers.length }
        await notifyMembers(inside, [to], {
          body: filled(customers.length > 1 ? texts.given_many : texts.given_one, words),
          action: { route: 'resources_customers' },
        })
      }
    }),
  )
}
