import { eq } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import type { Locale } from '../../core/texts'
import { users } from './tables'

/** Remembers in which language a user works. No request waits for another one's end to write it. */
export const rememberLanguage = ({ database, tenant, user, locale, header, afterCommit }: Context) => {
  if (!user || user.locale === locale || !header('client-locale')) return
  afterCommit(() => database.tenant(tenant.id, db => db.update(users).set({ locale }).where(eq(users.id, user.id))))
}

/** The language of each of these users. Who has not come yet is told things in that of whoever causes them. */
export const languagesOf = async ({ db, locale }: Context, userIds: number[]) => {
  const found = await db.select({ id: users.id, locale: users.locale }).from(users).where(among(users.id, userIds))
  const known = new Map(found.map(user => [user.id, user.locale]))
  return (userId: number): Locale => known.get(userId) ?? locale
}
