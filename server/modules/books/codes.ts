import { and, eq, inArray, isNull, sql } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { accounts } from './tables'

/** An account that has others below it. */
export type Parent = Pick<typeof accounts.$inferSelect, 'id' | 'code'>

/** Free codes below an account: its own code followed by four digits. At the top level they are the next numbers. */
export const freeCodes = async ({ db }: Pick<Context, 'db'>, count: number, parent?: Parent) => {
  const [prefix, digits] = parent ? [parent.code, 4] : ['', 1]
  const own = sql`substr(${accounts.code}, ${prefix.length + 1}::int)`
  let [{ last }] = await db
    .select({ last: sql<number>`coalesce(max(${own}::int), 0)` })
    .from(accounts)
    .where(
      and(
        parent ? eq(accounts.parent_id, parent.id) : isNull(accounts.parent_id),
        sql`starts_with(${accounts.code}, ${prefix}) and ${own} ~ ${`^[0-9]{${digits},8}$`}`,
      ),
    )
  const codes: string[] = []
  while (codes.length < count) {
    const wanted = Array.from({ length: count - codes.length }, () => prefix + String(++last).padStart(digits, '0'))
    const taken = await db.select({ code: accounts.code }).from(accounts).where(inArray(accounts.code, wanted))
    codes.push(...wanted.filter(code => !taken.some(account => account.code === code)))
  }
  return codes
}
