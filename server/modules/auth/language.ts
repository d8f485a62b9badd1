import { eq } from 'drizzle-orm'
import { among } from '../../core/columns'
import type { Context } from '../../core/context'
import type { Locale } from '../../core/texts'
import { users } from './tables'

/**
 * Stores the language in which a user works. It happens after the commit, so that simultaneous requests do not wait for
 * each other.
 */
export const rememberLanguage = ({ database, tenant, user, locale, header, afterCommit }: Context) => {
  if (!user || user.locale === locale || !header('client-locale')) return
  afterCommit(() => database.tenant(tenant.id, db => db.update(users).set({ locale }).where(eq(users.id, user.id))))
}

/** The language of each of these users. For a user who has never logged in, it is the language of the caller. */
export const languagesOf = async ({ db, locale }: Context, userIds: number[]) => {
  const found = await db.select({ id: users.id, locale: users.locale }).from(users).where(among(users.id, userIds))
  const known = new Map(found.map(user => [user.id, user.locale]))
  return (userId: number): Locale => known.get(userId) ?? locale
}
