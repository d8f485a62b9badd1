/*
 * Posts sample phone logs through the call log endpoint itself, acting as two members in turn. For
 * either member it dials up to three primary contact numbers of his own customers, with a number
 * from outside that list before and after them.
 */
import { and, eq } from 'drizzle-orm'
import type { Seeding } from '../../core/seeding'
import { customerContacts, customers } from '../customers/tables'
import { callLogsPath } from './logs'

export const sample = async ({ db, as, memberId, daysAgo, random }: Seeding) => {
  for (const [place, member] of (['karim', 'sara'] as const).entries()) {
    const own = await db
      .select({ number: customerContacts.number })
      .from(customerContacts)
      .innerJoin(customers, eq(customers.id, customerContacts.customer_id))
      .where(and(eq(customers.member_id, await memberId(member)), customerContacts.is_primary))
      .orderBy(customers.id)
      .limit(3)
    // Adding place gives the two members different first numbers, ending in 4410 for karim and
    // 4411 for sara.
    const [stranger, colleagues] = [`+2012${27004410 + place}`, '+201020000020']
    for (const [index, phone_number] of [stranger, ...own.map(({ number }) => number), colleagues].entries())
      await as(member, { on: daysAgo(index + 1, 9 + index + place) }).post(callLogsPath, {
        phone_number,
        country_code: '20',
        duration: Math.round(20 + random() * 280),
      })
  }
}
