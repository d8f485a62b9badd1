import { and, eq, getTableColumns, type SQL } from 'drizzle-orm'
import type { PgColumn, PgTable, PgUpdateSetSource } from 'drizzle-orm/pg-core'
import { done } from '../../core/answers'
import type { Context } from '../../core/context'
import { post } from '../../core/endpoint'
import { asId } from '../../core/query'
import type { Fields, RecordType } from '../../core/record'
import { forbidden, invalid, notFound } from '../../core/refusal'
import { updateAll } from '../../core/rows'
import { filled } from '../../core/texts'
import { notifyMembers } from '../common/notify'
import { activeMembers } from './access'
import { shortMember } from './members'
import { checkNotAbove } from './rights'
import { members } from './tables'
import { texts } from './texts'

type Part = (context: Context, from: number, to: number) => unknown

/** How the work of a member is handed over, by the column that names him. */
export const parts = new Map<PgColumn, Part>()

/**
 * For apps: gives what a member still has to do, and whom he looks after, to a colleague. What he has done stays his. Every
 * column with a member who still has something to do needs it.
 */
export const handsOver = (column: PgColumn, part: Part) => void parts.set(column, part)

/** The same for records that only get the colleague in place of the member. `isOpen` tells what is still to be done. */
export const handsOverRecords = <T extends PgTable, F extends Fields>(
  type: Pick<RecordType<T, F>, 'table' | 'complete'>,
  name: keyof T['$inferSelect'] & string,
  isOpen: (context: Context) => SQL | undefined = () => undefined,
) => {
  const column = getTableColumns(type.table)[name] as PgColumn
  handsOver(column, async (context, from, to) => {
    const his = and(eq(column, from), isOpen(context))
    const rows = await context.db
      .select()
      .from(type.table as PgTable)
      .where(his)
      .for('update')
    await updateAll(
      context,
      type,
      rows as (T['$inferSelect'] & { id: number })[],
      { [name]: to } as PgUpdateSetSource<T>,
    )
  })
}

/** The member to whom the records are given. Nobody who is shut out could do anything with them. */
export const receivingMember = async ({ db, body }: Context) => {
  const member_id = asId(body.member_id)
  if (!member_id) throw invalid({ member_id: 'required' })
  if (!(await db.$count(members, and(eq(members.id, member_id), activeMembers))))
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
  for (const part of parts.values()) await part(context, from.id, to)
  const given = { member: member?.name ?? tenant.name, colleague: from.name }
  if (to !== member?.id) await notifyMembers(context, [to], { body: filled(texts.work_given, given) })
  return done(context, 'updated')
}

export default [post('modules/team/members/{id}/hand-over', handOver, { can: 'team_delete_other_members' })]
