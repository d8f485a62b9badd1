/*
 * Makes a customer's login out of a member's: a member is created for the sake of its user, then
 * its row is deleted and a customer with the same `user_id` is added.
 */
import { eq } from 'drizzle-orm'
import { asOwner } from '../core/callers'
import { customers } from '../modules/customers/tables'
import { members } from '../modules/team/tables'
import type { newCompany } from './company'

type Company = Awaited<ReturnType<typeof newCompany>>

/** A customer who is logged in to the portal, by the id of his record. */
export const customerWithLogin = async (
  here: Company,
  company_name: string,
  more: Partial<typeof customers.$inferInsert> = {},
) => {
  const login = await here.member()
  const [{ id }] = await asOwner(here, async ({ db }) => {
    await db.delete(members).where(eq(members.id, login.id))
    const values = { company_name, country_code: 'EG', referral: 'Google', user_id: login.user_id, ...more }
    return db.insert(customers).values(values).returning()
  })
  // `id` comes last, so that it replaces the id of the deleted member.
  return { ...login, id }
}
