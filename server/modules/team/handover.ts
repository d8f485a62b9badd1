import { and, eq, isNull } from 'drizzle-orm'
import { done } from '../../core/answers'
import type { Context } from '../../core/context'
import { post } from '../../core/endpoint'
import { asId } from '../../core/query'
import { forbidden, invalid, notFound } from '../../core/refusal'
import { filled } from '../../core/texts'
import { notifyMembers } from '../common/notify'
import { shortMember } from './members'
import { checkNotAbove } from './rights'
import { members } from './tables'
import { texts } from './texts'

type Part = (context: Context, from: number, to: number) => unknown

const parts: Part[] = []

/** For apps: gives what a member still has to do, and whom he looks after, to a colleague. What he has done stays his. */
export const handsOver = (part: Part) => void parts.push(part)

/** The member to whom the records are given. */
export const receivingMember = async ({ db, body }: Context) => {
  const member_id = asId(body.member_id)
  if (!member_id) throw invalid({ member_id: 'required' })
  if (!(await db.$count(members, and(eq(members.id, member_id), isNull(members.deleted_at)))))
    throw invalid({ member_id: 'missing_record' })
  return member_id
}

/** Somebody who has already left can hand over too. */
const handOver = async (context: Context) => {
  const { member, tenant } = context
  const [from] = await shortMember.select(context, eq(members.id, asId(context.params.id) ?? 0))
  if (!from) throw notFound()
  if (from.is_owner && !member!.is_owner) throw forbidden()
  // Customers and work of somebody who is above the caller are not his to take or to give away.
  const [giving] = await context.db.select().from(members).where(eq(members.id, from.id))
  await checkNotAbove(context, giving)
  const to = await receivingMember(context)
  if (to === from.id) throw invalid({ member_id: 'wrong' })
  for (const part of parts) await part(context, from.id, to)
  const given = { member: member?.name ?? tenant.name, colleague: from.name }
  if (to !== member?.id) await notifyMembers(context, [to], { body: filled(texts.work_given, given) })
  return done(context, 'updated')
}

export default [post('modules/team/members/{id}/hand-over', handOver, { can: 'team_delete_other_members' })]
