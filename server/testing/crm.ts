import type { PermissionKey } from '@contract/apps'
import { eq } from 'drizzle-orm'
import { customerContacts } from '../modules/customers/tables'
import { teamMembers, teams } from '../modules/team/tables'
import { inRequest } from './request'
import { company } from './suite'

/** Makes one member the leader of the other. Each is in a team of his own. */
export const lead = (here: Awaited<ReturnType<typeof company>>, leader: { id: number }, member: { id: number }) =>
  inRequest(here, async ({ db }) => {
    const [leaders] = await db.insert(teams).values({ name: 'Leaders' }).returning()
    const [led] = await db.insert(teams).values({ name: 'Representatives', parent_id: leaders.id }).returning()
    await db.insert(teamMembers).values([
      { team_id: leaders.id, member_id: leader.id },
      { team_id: led.id, member_id: member.id },
    ])
  })

/** Removes the customer's phone number. Somebody who came as a lead through a form may have none. */
export const takePhone = (here: Awaited<ReturnType<typeof company>>, customer_id: number) =>
  inRequest(here, ({ db }) =>
    db
      .update(customerContacts)
      .set({ number: '', contact_phone: { value: '', country: 'EG' } })
      .where(eq(customerContacts.customer_id, customer_id)),
  )

/** A company where Mona leads Karim in the CRM and Sara works alone. All three have these rights. */
export const salesTeam = async (keys: PermissionKey[] = []) => {
  const here = await company()
  const { owner } = here
  const hire = () => here.member({ apps: ['crm'], keys })
  const [mona, karim, sara] = [await hire(), await hire(), await hire()]
  await lead(here, mona, karim)

  let count = 0
  const customerBody = (company_name: string, member?: { id: number }) => ({
    company_name,
    member_id: member?.id ?? null,
    referral: 'Website',
    country_code: 'EG',
    contacts: [{ name: 'Nadia', contact_phone: `+2011${50000000 + ++count}` }],
  })
  const customer = async (name: string, member?: { id: number }, more?: object): Promise<number> =>
    (await owner.post('modules/common/resources/customers', { ...customerBody(name, member), ...more })).body.data.id

  return { here, owner, mona, karim, sara, customerBody, customer }
}
