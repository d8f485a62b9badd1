import { eq, isNull } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { finderOf } from '../../core/import'
import { users } from '../auth/tables'
import { fullName } from '../auth/users'
import { members } from './tables'

/** Finds a member by the cell of a spreadsheet: by his email address or his name. */
export const memberFinder = async ({ db }: Context) => {
  const { email, first_name, last_name } = users
  const staff = await db
    .select({ id: members.id, email, first_name, last_name })
    .from(members)
    .innerJoin(users, eq(users.id, members.user_id))
    .where(isNull(members.deleted_at))
  return finderOf(staff, member => [member.email, fullName(member)])
}
