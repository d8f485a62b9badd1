/*
 * Posts one customer and three calls through the application's own endpoints, acting as omar at
 * moments within the last 150 minutes.
 */
import type { Seeding } from '../../../core/seeding'
import { callsPath } from '../../calls/calls'

/** The owner's own morning, so that his daily overview has something to tell on the first day. */
export const membersSample = async ({ as, memberId }: Seeding) => {
  const omar = (minutesAgo: number) => as('omar', { on: new Date(Date.now() - minutesAgo * 60_000) })
  const { id: customer_id } = await omar(150).post('modules/common/resources/customers', {
    ...{ company_name: 'Petra Trading', country_code: 'JO', referral: 'Linkedin', member_id: await memberId('omar') },
    ...{ cost: 350, contacts: [{ name: 'Rami Haddad', contact_phone: '+962790123456' }] },
  })
  // Minutes before now, oldest first. All are below 150, so that no call comes before its customer
  // exists.
  const actions = [
    [140, { result: 'request_more_info', duration: 420 }],
    [95, { result: 'request_presentation', duration: 660 }],
    [50, { result: 'interested', action_type: 'meeting', duration: 2400, possibility: 50, forecasted_sales: 18_000 }],
  ] as const
  // Awaited one by one, so the calls are stored in the order of their times.
  for (const [minutesAgo, action] of actions) await omar(minutesAgo).post(callsPath, { customer_id, ...action })
}
