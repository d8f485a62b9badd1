/*
 * Seeds three projects and four quotations, then asks the project reports as the owner and as
 * Mona. It shows that expected amounts stand beside the last quotation alone, converted by its
 * currency rate, and that both follow what the reader may see.
 */
import { expect, test } from 'vitest'
import { asOwner } from '../../../core/callers'
import type { Caller } from '../../../testing/company'
import { salesTeam } from '../../../testing/sales-team'
import { projects } from '../../projects/tables'
import { customerQuotations } from '../../quotations/tables'

test('expectations stand against the last quotation of each project, in the currency and the year of the report', async () => {
  const { here, owner, mona, karim, sara, dokki, maadi, lotus } = await salesTeam()
  // Noon in UTC keeps the day and month the same in time zones some hours away on either side.
  const noon = (day: string) => new Date(`${day}T12:00Z`)
  const lastOfTower = await asOwner(here, async ({ db }) => {
    const project = (name: string, member_id: number, area_id: number, day: string, amount: number, rate: number) => ({
      name,
      member_id,
      area_id,
      customer_id: lotus.id,
      expected_finish_date: noon(day),
      expected_finish_amount: amount,
      expected_finish_rate: rate,
    })
    // Villa gets no quotation, so its id is not needed. It covers a project whose actual amount
    // counts as 0.
    const [tower, mall] = await db
      .insert(projects)
      .values([
        project('Tower', karim.id, maadi.id, '2024-03-20', 1000, 50),
        project('Mall', karim.id, dokki.id, '2025-02-10', 700, 80),
        project('Villa', sara.id, maadi.id, '2024-03-05', 200, 50),
      ])
      .returning()
    const quotation = (project_id: number | null, member_id: number, day: string, price: number, more = {}) => ({
      project_id,
      member_id,
      price,
      created_at: noon(day),
      due_date: day,
      currency: 'EGP',
      currency_rate: 1,
      ...more,
    })
    // Tower's later quotation is inserted first, so the last one must be found by date and not by
    // id. It is worth 18 × 50 = 900 in the report's currency, against 1,200 for the earlier one.
    const [last] = await db
      .insert(customerQuotations)
      .values([
        quotation(tower.id, mona.id, '2024-02-15', 18, { currency: 'USD', currency_rate: 50, status: 'accepted' }),
        quotation(tower.id, karim.id, '2024-01-10', 1200, { status: 'refused' }),
        quotation(mall.id, karim.id, '2024-11-01', 650),
        quotation(null, karim.id, '2024-11-01', 9999),
      ])
      .returning()
    return last.id
  })
  const ask = async (report: string, by: Caller = owner) =>
    (await by.get(`modules/crm/reports/projects/${report}`)).body
  const sums = (total_expected: number, total_actual: number) => ({ total_expected, total_actual })

  // Mona sees Karim's two projects but not Sara's Villa. The 9,999 belongs to no project, so only
  // 650 is pending.
  expect(await ask('overview', mona)).toMatchObject({
    projects: [{ status: 'pending', type: 'individuals', total: 2 }],
    customerQuotations: {
      accepted: { total_price: 900 },
      refused: { total_price: 1200 },
      pending: { total: 1, total_price: 650 },
    },
  })
  // Maadi has Tower and Villa: 1,000 + 200 = 1,200 expected and 900 + 0 actual. It comes before
  // Dokki because more is expected there.
  expect((await ask('area-statistics')).data).toMatchObject([{ area_id: maadi.id, ...sums(1200, 900) }, sums(700, 650)])
  // The project is Karim's and in Maadi. Its last quotation is by Mona, and the customer is in Dokki.
  expect((await ask(`area-statistics?member_ids[]=${karim.id}&area_id=${maadi.id}`)).data).toMatchObject([
    sums(1000, 900),
  ])
  // Without Villa, 2024 falls from 1,200 to 1,000 for Mona.
  expect((await ask('year-statistics', mona)).data).toEqual([
    { expected_finish_year: 2024, ...sums(1000, 900) },
    { expected_finish_year: 2025, ...sums(700, 650) },
  ])
  // Mall leads with 80. Tower and Villa share 50, so the larger amount decides, 1,000 before 200.
  expect((await ask('expectation-ranking')).data.map(({ name }: any) => name)).toEqual(['Mall', 'Tower', 'Villa'])

  // Mall is expected in 2025 but was quoted in November 2024, so it belongs to 2024 with no
  // expected month.
  const { reports, estimatedTotals, actualTotals } = await ask('expectation-statistics?year=2024')
  expect(reports.data).toMatchObject([
    { name: 'Villa', expected_month: 3, last_customer_quotation: null },
    { name: 'Tower', actual_month: 2, customer_quotation_id: lastOfTower, last_customer_quotation: { total: 900 } },
    { name: 'Mall', expected_month: null, actual_month: 11 },
  ])
  // Tower and Villa both end in March. Mall's 700 is left out, as its date is in another year.
  expect(estimatedTotals).toEqual({ 3: { month: 3, total_amount: 1200 } })
  expect(actualTotals).toEqual({ 2: { month: 2, total_amount: 900 }, 11: { month: 11, total_amount: 650 } })
  // Mall is expected in 2025, but no quotation is dated in that year, so there are no actual
  // totals.
  expect((await ask('expectation-statistics?year=2025')).actualTotals).toEqual({})
})
