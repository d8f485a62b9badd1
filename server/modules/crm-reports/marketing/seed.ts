/*
 * Adds marketing sources, new customers, actions and catalogue views to the sample data that other
 * seeds have left. It first completes customers who have already ordered, then creates the
 * newcomers with their actions, and last attaches views to the latest visits. It reads from the
 * database directly but writes through the API as sample members. The picks by index need at least
 * twelve customers and three items to exist beforehand.
 */
import type { CallResult } from '@contract/crm'
import { eq } from 'drizzle-orm'
import type { SampleMember, Seeding } from '../../../core/seeding'
import { callsPath, readPoint } from '../../calls'
import { calls } from '../../calls/tables'
import { customers } from '../../customers/tables'
import { items } from '../../items/tables'

const customersPath = 'modules/common/resources/customers'

const social = { marketing_provider: 'Bright Ads', campaign_name: 'Back to Office', costing_type: 'sponsored' }
const search = { marketing_provider: 'Click Wise', campaign_name: 'Office Upgrade', costing_type: 'sponsored' }
/**
 * A referral that is not listed gives undefined. Known customers with such a referral are skipped,
 * and a newcomer would get no agency fields.
 */
const agencyOf: Record<string, object> = {
  ...{ Facebook: social, Instagram: social, WhatsApp: social },
  ...{ Google: search, Linkedin: search, Website: search },
}

type Ending = [result: CallResult, reason?: string]

/** Who came in the last weeks, so many days ago, and how the actions with him ended: the last of them today. */
// prettier-ignore
const newcomers: [name: string, contact: string, referral: string, age: number, by: SampleMember, Ending[]][] = [
  ['Luxor Stationery', 'Bassem Riad', 'Facebook', 24, 'karim', [['interested'], ['canceled', 'less_cash'], ['request_presentation']]],
  ['مركز الأمين للتدريب', 'أمين شوقي', 'Google', 17, 'sara', [['rfc'], ['canceled', 'delay_of_delivery'], ['interested']]],
  ['Pyramid Accounting', 'Heba Anwar', 'Instagram', 17, 'mona', [['not_interested', 'no_needs'], ['busy'], ['probable']]],
  ['استوديو الضوء', 'ليلى عزت', 'Google', 9, 'karim', [['not_interested', 'high_price'], ['request_more_info']]],
  ['Harbor Freight Agency', 'Sameh Nour', 'Facebook', 4, 'sara', [['canceled', 'less_cash'], ['not_interested', 'high_price']]],
]

/** What the reports on marketing, calls and visits need beyond the daily work of the other apps. */
export const marketingSample = async ({ db, as, memberId, daysAgo, random }: Seeding) => {
  // The order by id makes the picks by index below repeatable. A customer with id 10 gets a cost
  // of 1500 + 250 * 3 = 2250, and one who has a cost already keeps it.
  const known = await db.select().from(customers).orderBy(customers.id)
  for (const { id, referral, first_order_id, cost } of known)
    if (first_order_id && !cost && agencyOf[referral])
      await as('omar').put(`${customersPath}/${id}`, { ...agencyOf[referral], cost: 1500 + 250 * (id % 7) })

  const catalog = await db.select().from(items).orderBy(items.id).limit(5)
  // Read once, so that the newcomers' last actions keep their distances from each other.
  const present = Date.now()
  for (const [index, [company_name, name, referral, age, by, endings]] of newcomers.entries()) {
    const { country_code, state_id, area_id } = known[index + 1]
    // Places come from the second to sixth customer, statuses in turn from the tenth to twelfth.
    const { status_id, sub_status_id } = known[9 + (index % 3)]
    const location = `${(30.02 + 0.1 * random()).toFixed(4)},${(31.05 + 0.08 * index).toFixed(4)}`
    const { id: customer_id } = await as(by, { on: daysAgo(age) }).post(customersPath, {
      ...{ company_name, referral, ...agencyOf[referral], cost: 400 + 150 * index, member_id: await memberId(by) },
      ...{ country_code, state_id, area_id, location, status_id, sub_status_id, tags: [index % 2 ? 'Hot' : 'New'] },
      contacts: [{ name, contact_phone: `+2012${70003400 + index * 211}` }],
    })
    for (const [step, [result, reason]] of endings.entries()) {
      const isLast = step === endings.length - 1
      // Luxor Stationery, aged 24 days, has actions 23 and 18 days ago and the last one 20 minutes
      // ago. The age must exceed 1 + 5 * step for each earlier step, or its date would no longer
      // lie in the past.
      const on = isLast ? new Date(present - (20 + 37 * index) * 60_000) : daysAgo(age - 1 - 5 * step, 11 + index)
      // Only the first action is a visit. For later ones this is false, which spreads to nothing.
      const visit = step === 0 && { action_type: 'visit', location: readPoint(location) }
      // In seconds. A random value of 0.5 gives 2250 for a visit and 600 for a call.
      const duration = result === 'busy' ? 0 : Math.round((visit ? 1500 : 400) * (1 + random()))
      const talk = { customer_id, result, result_data: { reason }, duration, items: [catalog[index % 3].id] }
      await as(by, { on }).post(callsPath, { ...talk, ...visit })
    }
  }

  const visits = await db.select().from(calls).where(eq(calls.is_visit, true)).orderBy(calls.created_at)
  // Six visits get 1, 2, 3, 1, 2 and 3 views. The third view of a visit returns to its first item,
  // and the remainder keeps the index within a short catalogue.
  const views = visits.slice(-6).flatMap(({ id: call_id, created_at: date }, index) =>
    [0, 1, 0].slice(0, 1 + (index % 3)).map(step => ({
      ...{ call_id, date, item_id: catalog[(index + step) % catalog.length].id },
      seconds: Math.round(30 + 150 * random()),
    })),
  )
  await as('omar').post('modules/common/resources/items/catalogue-views', { views })
}
