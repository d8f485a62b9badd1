import { modelClass } from '@contract/models'
import { sql } from 'drizzle-orm'
import { expect, test } from 'vitest'
import { asOwner } from '../../core/callers'
import { reportScope } from '../../core/report-scope'
import { company } from '../../testing/suite'
import { customers } from '../customers/tables'
import { payments } from '../sales'
import { calls } from './tables'

test("a payment counts for the member of the call that completed it, else for the order's", async () => {
  const here = await company()
  const { owner } = here
  const sara = await here.member()
  const call = await asOwner(here, async ({ db }) => {
    const lotus = { company_name: 'Lotus', country_code: 'EG', referral: 'Google' }
    const [{ id }] = await db.insert(customers).values(lotus).returning()
    const values = { customer_id: id, representative_id: sara.id, result: calls.result.enumValues[0] }
    return (await db.insert(calls).values(values).returning())[0]
  })
  const items = [{ name: 'Fitting', quantity: 1, currency_price: 100 }]
  const sale = { customer_id: call.customer_id, payment_type: 'installment', items }
  const order = (await owner.post('modules/common/resources/sales-orders', sale)).body.data
  const paid = { payable_type: modelClass.salesOrder, payable_id: order.id, status: 'completed' }
  for (const more of [{ amount: 30 }, { amount: 70, completable_type: modelClass.crmCall, completable_id: call.id }])
    await owner.post('modules/common/sales/scheduled-payments', { ...paid, ...more })

  const byMember = await asOwner(here, context => {
    const scope = reportScope(context, [])
    const fact = payments(scope)
    return scope.map(
      sql<{
        key: number
        value: number
      }>`select ${fact.member_id} as key, sum(${fact.collection}) as value from ${fact} group by 1`,
    )
  })
  expect(byMember).toEqual({ [owner.id]: 30, [sara.id]: 70 })
})
