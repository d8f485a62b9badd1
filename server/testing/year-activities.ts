import type { CallResult } from '@contract/crm'
import { eq } from 'drizzle-orm'
import type { Context } from '../core/context'
import { renewCustomer } from '../modules/calls'
import { calls } from '../modules/calls/tables'
import { leads } from '../modules/leads/tables'
import { actionPlans, actionPlanSlots, visitStandards } from '../modules/plans/tables'
import { salesOrders } from '../modules/sales/tables'
import { targets } from '../modules/targets/tables'

type Known = Record<
  'mona' | 'karim' | 'sara' | 'lotus' | 'palm' | 'cedar' | 'olive' | 'invoicedOrder' | 'paidOrder',
  { id: number }
>

export const noon = (day: string) => `${day}T12:00:00.000Z`
const at = (day: string) => new Date(noon(day))

/**
 * What the CRM has recorded in the business year. The totals are those of 2024: for the owner, and in brackets for
 * Mona.
 */
export const yearActivities = async (context: Context, known: Known) => {
  const { db } = context
  const { mona, karim, sara, lotus, palm, cedar, olive, invoicedOrder, paidOrder } = known

  const act = async (by: { id: number }, customer: { id: number }, day: string, result: CallResult, more = {}) => {
    const values = { representative_id: by.id, customer_id: customer.id, created_at: at(day), result, ...more }
    return (await db.insert(calls).values(values).returning())[0]
  }
  const visit = (minutes: number) => ({ action_type: 'visit', is_visit: true, duration: minutes * 60 })
  const followedUp = (day: string) => ({ follow_up_at: at(day), result_data: { date: noon(day) } })
  const because = (reason: string) => ({ reason, result_data: { reason } })

  // 8 actions (5): 4 calls (2), 3 visits (3) and a meeting. Karim has 3, Mona 2, Sara 3. The forecast is 1,500 (1,000).
  await act(karim, lotus, '2024-02-20', 'interested', { duration: 300, forecasted_sales: 1000 })
  const booked = await act(karim, lotus, '2024-03-01', 'interested_and_book', {
    ...visit(30),
    sales_order_id: invoicedOrder.id,
  })
  // Names the same order, which still counts as Karim's sale.
  await act(mona, lotus, '2024-03-15', 'call_back', {
    duration: 120,
    sales_order_id: invoicedOrder.id,
    ...followedUp('2024-03-20'),
  })
  const requested = await act(sara, palm, '2024-05-10', 'request_invoice', {
    duration: 600,
    sales_order_id: paidOrder.id,
    forecasted_sales: 500,
  })
  await act(sara, palm, '2024-06-02', 'canceled', { duration: 60, ...because('bad_support') })
  await act(mona, cedar, '2024-08-05', 'not_interested', { ...visit(40), ...because('high_price') })

  // The last action for each customer: 2 follow-ups are delayed (1). Mona's is scheduled for the next year.
  const revisited = await act(karim, lotus, '2024-03-20', 'scheduled_follow_up', {
    ...visit(20),
    ...followedUp('2024-12-10'),
  })
  await act(sara, palm, '2024-06-10', 'call_back', { action_type: 'meeting', ...followedUp('2024-07-01') })
  await act(mona, cedar, '2025-01-05', 'call_back', followedUp('2090-01-01'))

  // The order in dollars belongs to no call.
  for (const { id, sales_order_id } of [booked, requested])
    await db.update(salesOrders).set({ call_id: id }).where(eq(salesOrders.id, sales_order_id!))
  for (const { id } of [lotus, palm, cedar]) await renewCustomer(context, id)

  // 4 leads (3) cost 450 (370), and 2 of them are fresh (2). The lead of the year before cost 70.
  const lead = (company: string, by: { id: number }, day: string, cost: number, more = {}) => ({
    company,
    representative_id: by.id,
    created_at: at(day),
    cost,
    country_code: 'EG',
    referral: 'Google',
    ...more,
  })
  await db
    .insert(leads)
    .values([
      lead('Lotus', karim, '2023-09-20', 70, { customer_id: lotus.id, campaign_name: 'Autumn' }),
      lead('Palm', sara, '2024-04-20', 80, { customer_id: palm.id, referral: 'Email', campaign_name: 'Spring' }),
      lead('Cedar', mona, '2024-07-20', 200, { customer_id: cedar.id, country_code: 'JO' }),
      lead('Willow', karim, '2024-04-22', 120, { campaign_name: 'Spring' }),
      lead('Acacia', karim, '2024-11-02', 50, { referral: 'Facebook' }),
    ])

  // March: 6 visits are planned (4), 2 of them are made (2). Class A should get 4 a month.
  await db.insert(visitStandards).values({ name: 'A', visit_standard: 4 })
  const planned: [member: { id: number }, customer: { id: number }, days: [day: number, call_id?: number][]][] = [
    [karim, lotus, [[1, booked.id], [20, revisited.id], [27]]],
    [karim, olive, [[20]]],
    [sara, palm, [[5], [20]]],
  ]
  for (const [member, customer, days] of planned) {
    const values = { member_id: member.id, customer_id: customer.id, period_date: '2024-03-01' }
    const [{ id: plan_id }] = await db.insert(actionPlans).values(values).returning()
    const slots = days.map(([day, call_id]) => ({
      day,
      call_id,
      planned_on: `2024-03-${String(day).padStart(2, '0')}`,
    }))
    await db.insert(actionPlanSlots).values(slots.map(slot => ({ ...slot, plan_id })))
  }

  // The targets are 36 actions (24) and sales of 3,000 (2,400). Mona has no target.
  const year = { start_date: '2024-01-01', end_date: '2024-12-31' }
  await db.insert(targets).values([
    { ...year, representative_id: karim.id, call_goal: 24, call_sales_goal: 2400 },
    { ...year, representative_id: sara.id, call_goal: 12, call_sales_goal: 600 },
  ])

  return { booked, revisited, requested }
}
