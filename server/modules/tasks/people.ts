import { and, inArray, isNull, sql, type SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import type { Context } from '../../core/context'
import { asIds } from '../../core/query'
import type { FieldErrors } from '../../core/refusal'
import type { ServerText } from '../../core/texts'
import { members } from '../team/tables'
import { worksHere } from './access'
import { projectMembers } from './tables'
import { texts } from './texts'

const worksInApp = () => and(isNull(members.deleted_at), worksHere())

/** The members who are linked to a record by a table of pairs. */
export const peopleNamed = async ({ db }: Context, pairs: PgTable & { member_id: PgColumn }, where: SQL) => {
  const found = await db.select({ id: pairs.member_id }).from(pairs).where(where)
  return found.map(({ id }) => id as number)
}

/** The members who can get tasks of a project: its own members, or all members of the app if it has none. */
export const assignable = async (context: Context, project_id: number) => {
  const named = await peopleNamed(context, projectMembers, sql`project_id = ${project_id}`)
  return named.length ? and(isNull(members.deleted_at), inArray(members.id, named)) : worksInApp()
}

/** Checks the members that a form names. Only those who are new there must be allowed. */
export const faultOfMembers = async (
  { db, body }: Context,
  field: string,
  known: number[],
  allowed = worksInApp(),
  text: ServerText = texts.not_in_app,
): Promise<FieldErrors> => {
  const added = [...new Set(asIds(body[field]))].filter(id => !known.includes(id))
  const all = !added.length || (await db.$count(members, and(inArray(members.id, added), allowed))) === added.length
  return all ? {} : { [field]: text }
}
