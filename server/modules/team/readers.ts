import { inArray } from 'drizzle-orm'
import { callers } from '../../core/callers'
import type { Context } from '../../core/context'
import { visibleRecords } from '../../core/visible-record'
import { members } from './tables'

/** Those of these members who can open the record, in their own name and from wherever they are. */
export const readersAmong = async (context: Context, model: string, id: number, ids: number[]) => {
  const readers: number[] = []
  for (const member of await context.db.select().from(members).where(inArray(members.id, ids)).orderBy(members.id)) {
    const theirs: Context = { ...context, branch: undefined, api_client: undefined, customer: undefined }
    const refused = await callers().actAs(theirs, member.user_id, { anywhere: true })
    if (!refused && (await visibleRecords(theirs, model, [id])).size) readers.push(member.id)
  }
  return readers
}
