/*
 * Takes a sales team through action plans: filling a month, who may see and change it, completing
 * days by visits, and approval. `planning` gives each test a new team and a plan of karim for the
 * customer Lotus in May 2026, with days 3, 5 and 31. Posting to the slots address makes a plan,
 * adds a day, sets its time or links its visit, depending on the body. Statuses are compared in
 * the order of the requests, because some depend on what an earlier one stored.
 */
import { sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { asOwner } from '../../core/callers'
import { reportScope } from '../../core/report-scope'
import { salesTeam } from '../../testing/crm'
import { plannedVisits } from './facts'

const path = 'modules/crm/action-plans'
const may = '2026-05-14T21:00:00.000Z'
const days = (slots: { day: number }[]) => slots.map(({ day }) => day)

const planning = async () => {
  const team = await salesTeam(['crm_delete_action_plans'])
  const customer_id = await team.customer('Lotus', team.karim, { class: 'A' })
  const plan = (caller: typeof team.karim, body: object) =>
    caller.post(`${path}/slots`, { customer_id, period_date: may, ...body })
  // The answered id belongs to the first day given, 5 and not 3. The test that completes day 5 and
  // then fails to delete `slot_id` counts on this.
  const { plan_id, id } = (await plan(team.karim, { day: [5, 3, 31] })).body.data
  const read = async () => (await team.owner.get(`${path}/${plan_id}`)).body.data
  const visit = async (body = {}) =>
    (await team.karim.post('modules/crm/calls', { customer_id, result: 'interested', is_visit: true, ...body })).body
      .data.id
  return { ...team, customer_id, plan, plan_id, slot_id: id, read, visit }
}

test('a customer has one plan a month, and that one slot a day', async () => {
  const { karim, mona, plan, plan_id, read } = await planning()
  // Both requests reach the existing plan: mona names herself as the member, yet it stays karim's.
  // Day 3 is there already and 9 comes twice, so only one slot is added.
  await Promise.all([plan(karim, { day: [3, 9] }), plan(mona, { day: [9], member_id: mona.id })])
  // In UTC this is still April, but it has to count as May, the local date.
  await plan(karim, { day: 1, period_date: '2026-04-30T21:00:00.000Z' })
  await plan(karim, { plan_id, day: 9, starts_at: '2026-05-09T08:30:00.000Z' })
  const { slots, ...stored } = await read()
  expect(stored).toMatchObject({
    period_date: '2026-05-01',
    member: { id: karim.id },
    customer: { company_name: 'Lotus' },
  })
  expect(days(slots)).toEqual([1, 3, 5, 9, 31])
  expect(slots[3]).toMatchObject({ planned_on: '2026-05-09', starts_at: '2026-05-09T08:30:00.000Z' })

  expect((await plan(karim, { plan_id, day: 9, starts_at: '2026-06-09T08:30:00.000Z' })).status).toBe(422)
  // June has 30 days, so 31 is refused, and 30 must not be stored either: the next check finds
  // June empty.
  expect((await plan(karim, { day: [30, 31], period_date: '2026-06-15' })).status).toBe(422)
  expect((await karim.get(`${path}/monthly-slots?month=2026-06-15`)).body.data).toEqual({})
})

test('a member plans for himself and for those he leads, and sees no other plan', async () => {
  const { karim, mona, sara, customer, customer_id, plan, plan_id, slot_id } = await planning()
  const listed = async (caller: typeof karim, query = '') =>
    (await caller.get(`${path}/customers?month=${may}&${query}`)).body.data.map(
      (row: any) => `${row.company_name} ${row.plans.length}`,
    )
  const shared = await customer('Nobody’s')
  await customer('Oasis', sara)
  // Mona leads karim and so sees his customer, which sara does not. The customer without a member
  // is listed for both.
  expect(await listed(mona)).toEqual(['Lotus 1', 'Nobody’s 0'])
  expect(await listed(mona, 'only_plans=true')).toEqual(['Lotus 1'])
  expect(await listed(mona, 'class[]=B')).toEqual([])
  expect(await listed(sara)).toEqual(['Nobody’s 0', 'Oasis 0'])
  expect((await mona.get(`${path}/monthly-slots?month=${may}`)).body.data[5]).toMatchObject([
    { plan_id, plan_member: { id: karim.id }, customer: { id: customer_id } },
  ])
  expect((await sara.get(`${path}/monthly-slots?month=${may}`)).body.data).toEqual({})

  const target = { target_id: slot_id, target_type: (await karim.get(`${path}/slots/${slot_id}`)).body.data.model_name }
  // The order counts. Mona's plan for the shared customer turns sara's attempt after it into a
  // 409, and karim's deletion comes last because the others need the plan. Sara gets 404 for a
  // plan out of her reach, mona 403 for one that she sees but has no right to delete.
  const answers = [
    await plan(sara, { day: [7] }),
    await plan(sara, { day: [7], plan_id }),
    await plan(karim, { day: [7], customer_id: shared, member_id: sara.id }),
    await plan(mona, { day: [7], customer_id: shared, member_id: karim.id }),
    await plan(sara, { day: [8], customer_id: shared }),
    await sara.post('modules/common/resources/timers/start', target),
    await karim.post('modules/common/resources/timers/start', target),
    await sara.put(`${path}/${plan_id}/approve`),
    await sara.delete(`${path}/${plan_id}/slots/${slot_id}`),
    await mona.delete(`${path}/${plan_id}`),
    await karim.delete(`${path}/${plan_id}`),
  ]
  expect(answers.map(({ status }) => status)).toEqual([422, 404, 422, 200, 409, 404, 200, 404, 404, 403, 200])
})

test('one visit to the customer completes one day, also a day without a time, and reports count it', async () => {
  const { here, owner, karim, customer, plan, plan_id, slot_id, read, visit } = await planning()
  const [call_id, phoned] = [await visit(), await visit({ is_visit: false })]
  const elsewhere = await visit({ customer_id: await customer('Other', karim) })
  const link = async (day: number, call_id: unknown) => (await plan(karim, { plan_id, day, call_id })).status
  // A phone call or a visit to another customer cannot complete a day, and the visit that
  // completed day 5 cannot complete day 3 as well.
  expect([await link(5, phoned), await link(5, elsewhere), await link(5, call_id), await link(3, call_id)]).toEqual([
    422, 422, 200, 422,
  ])
  // Sending null does not undo a visit: the day keeps its call and cannot be deleted.
  await link(5, null)
  expect((await karim.delete(`${path}/${plan_id}/slots/${slot_id}`)).status).toBe(409)
  expect((await read()).slots[1]).toMatchObject({ day: 5, call_id, starts_at: null })

  await owner.post('modules/crm/customers/classes', { name: 'A', visit_standard: 4 })
  expect((await karim.get('modules/crm/customers/classes?search=a')).body.data).toEqual([
    { name: 'A', visit_standard: 4 },
  ])
  const counted = (month: string) =>
    asOwner(here, context => {
      // Rebuilds the scope with nothing but a month in the query. Of the three planned days one is
      // visited, and the standard of 4 comes through the customer's class A.
      const scope = reportScope({ ...context, query: { month } }, [])
      const visits = plannedVisits(scope)
      return scope.rows(sql`
        select ${visits.month}, ${visits.visit_standard}, count(*) as planned, sum(${visits.visited}) as visited
        from ${visits} group by 1, 2`)
    })
  expect(await counted('2026-05')).toEqual([{ month: '2026-05', visit_standard: 4, planned: 3, visited: 1 }])
  expect(await counted('2026-06')).toEqual([])
})

test('a day is open again once its visit was none, or with another customer', async () => {
  const { karim, customer, plan, plan_id, read, visit } = await planning()
  const call_id = await visit()
  for (const mistake of [{ is_visit: false }, { customer_id: await customer('Other', karim) }]) {
    // The first round leaves the call without `is_visit`, so it is set again before the call can
    // be linked a second time.
    await karim.put(`modules/crm/calls/${call_id}`, { is_visit: true })
    expect((await plan(karim, { plan_id, day: 5, call_id })).status).toBe(200)
    await karim.put(`modules/crm/calls/${call_id}`, mistake)
    expect((await read()).slots[1]).toMatchObject({ day: 5, call_id: null })
  }
})

test('where plans are approved, an approved one keeps its days and can still be worked', async () => {
  const { owner, karim, mona, plan, plan_id, slot_id, read, visit } = await planning()
  expect((await karim.put(`${path}/${plan_id}/approve`)).status).toBe(403)
  await mona.put(`${path}/${plan_id}/approve`)
  await owner.put(`${path}/${plan_id}/approve`)
  // The approval is stored but the setting is still off, so day 6 is accepted. That makes four
  // slots, and the refused day 7 must not add a fifth.
  expect((await plan(karim, { day: [6] })).status).toBe(200)

  // From here on the stored approval freezes the plan: days can be neither added nor removed, but
  // a visit can still complete one.
  await owner.post('modules/settings', { group: 'crm', key: 'enable_action_plans_approval', value: true })
  const answers = [
    await plan(karim, { day: [7] }),
    await karim.delete(`${path}/${plan_id}/slots/${slot_id}`),
    await plan(karim, { plan_id, day: 5, call_id: await visit() }),
  ]
  expect(answers.map(({ status }) => status)).toEqual([409, 409, 200])
  expect(await read()).toMatchObject({ approval_member: { id: mona.id }, slots: { length: 4 } })
})
