import type { PermissionKey } from '@contract/apps'
import { eq } from 'drizzle-orm'
import { customerContacts } from '../modules/customers/tables'
import { teamMembers, teams } from '../modules/team/tables'
import { inRequest } from './request'
import { company } from './suite'

type Company = Awaited<ReturnType<typeof company>>

let count = 0

/** What the form of a new customer sends at least. Each has a phone number of his own. */
export const customerBody = (company_name: string, member?: { id: number }) => ({
  company_name,
  member_id: member?.id ?? null,
  referral: 'Website',
  country_code: 'EG',
  contacts: [{ name: 'Nadia', contact_phone: `+2011${50000000 + ++count}` }],
})

/**
 * Makes a customer and returns his id. No other customer of the company may have his name. If no member looks after
 * him, he is open to all.
 */
export const customer = async (here: Company, name: string, member?: { id: number }, more?: object): Promise<number> =>
  (await here.owner.create('modules/common/resources/customers', { ...customerBody(name, member), ...more })).id

/** Makes one member the leader of the other. Each is in a team of his own. */
export const lead = (here: Company, leader: { id: number }, member: { id: number }) =>
  inRequest(here, async ({ db }) => {
    const [leaders] = await db.insert(teams).values({ name: 'Leaders' }).returning()
    const [led] = await db.insert(teams).values({ name: 'Representatives', parent_id: leaders.id }).returning()
    await db.insert(teamMembers).values([
      { team_id: leaders.id, member_id: leader.id },
      { team_id: led.id, member_id: member.id },
    ])
  })

/** Removes the customer's phone number. Somebody who came as a lead through a form may have none. */
export const takePhone = (here: Company, customer_id: number) =>
  inRequest(here, ({ db }) =>
    db
      .update(customerContacts)
      .set({ number: '', contact_phone: { value: '', country: 'EG' } })
      .where(eq(customerContacts.customer_id, customer_id)),
  )

/** A company where Mona leads Karim in the CRM and Sara works alone. All three have these rights. */
export const salesTeam = async (keys: PermissionKey[] = []) => {
  const here = await company()
  const hire = () => here.member({ apps: ['crm'], keys })
  const [mona, karim, sara] = [await hire(), await hire(), await hire()]
  await lead(here, mona, karim)

  return {
    here,
    owner: here.owner,
    mona,
    karim,
    sara,
    customer: (name: string, member?: { id: number }, more?: object) => customer(here, name, member, more),
  }
}
