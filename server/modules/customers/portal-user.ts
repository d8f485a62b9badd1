/*
 * Creates a portal login from a customer's primary contact and links it to him through `user_id`.
 * The new user and the link are stored in the same `storeOnce` callback, after the row is locked
 * and checked.
 */
import { and, eq } from 'drizzle-orm'
import { done } from '../../core/answers'
import type { Context } from '../../core/context'
import { storeOnce } from '../../core/once'
import { hashPassword } from '../../core/passwords'
import { asId } from '../../core/query'
import { invalid, notFound, Refusal } from '../../core/refusal'
import { updateRow } from '../../core/rows'
import { checkNewPassword } from '../auth/password'
import { users } from '../auth/tables'
import { ownCustomers } from './access'
import { customerRecord } from './record'
import { customers } from './tables'
import { texts } from './texts'

/** Gives a customer access to the portal: his primary contact can log in with this password. */
export const createPortalUser = async (context: Context) => {
  // Hashing is slow on purpose, so it is finished before the customer's row is locked.
  const password = await hashPassword(await checkNewPassword(context.body.password_phrase, 'password'))
  return storeOnce(context, async inside => {
    const { db, params } = inside
    // The lock makes a second request for the same customer wait until `user_id` is set, so it is
    // refused with 409 instead of creating another user.
    const [before] = await db
      .select()
      .from(customers)
      .where(and(eq(customers.id, asId(params.id) ?? 0), ownCustomers(inside)))
      .for('update')
    if (!before) throw notFound()
    if (before.user_id) throw new Refusal(409, texts.has_login)

    const { primary_contact: contact } = (await customerRecord.find(inside, before.id))!
    if (!contact?.email) throw invalid({ contact_email: 'required' })
    // "Ana Maria Lopez" becomes "Ana" and "Maria Lopez"; a single word leaves the last name empty.
    const [first_name, ...others] = contact.name.split(/\s+/)
    const [user] = await db
      .insert(users)
      .values({
        first_name,
        last_name: others.join(' '),
        email: contact.email,
        phone_number: contact.contact_phone.value,
        country_code: contact.contact_phone.country,
        gender: before.gender,
        password,
      })
      .returning()
    return done(inside, 'created', await updateRow(inside, customerRecord, before, { user_id: user.id }))
  })
}
