/*
 * Tests the life of an asset through the endpoints: it is bought, depreciated, revalued, and then
 * sold or written off. `buy` sets up a company with one asset and returns helpers bound to it, and
 * the tests compare the asset's state with the trial balance, where debits are positive and
 * credits negative. The later tests cover refusals, the report and the rights of other members.
 */
import type { PermissionKey } from '@contract/apps'
import { expect, test } from 'vitest'
import { asOwner } from '../../core/callers'
import { expectSoundBooks, trialBalance } from '../../testing/books'
import { company } from '../../testing/suite'
import { standardAccounts } from '../books'

const assets = 'modules/ams/assets'
/**
 * Works for months 1 to 9 only, since the zero before the month is fixed.
 */
const inMonth = (month: number) => `2026-0${month}-15T10:00:00.000Z`
const van = { name: 'Van', price: 1000, purchase_date: inMonth(1) }

/**
 * Buys the van on credit from the accrued account unless `values` says otherwise, since they are
 * spread last. The helpers return whole responses, except `asset`, which reads the asset afresh on
 * each call.
 */
const buy = async (values: object = {}) => {
  const books = await company()
  const { owner } = books
  const { accrued } = await asOwner(books, standardAccounts)
  const { id } = (await owner.post(assets, { ...van, cash_account_id: accrued, ...values })).body.data
  const path = `${assets}/${id}`
  return {
    ...books,
    path,
    asset: async () => (await owner.get(path)).body.data,
    depreciate: (month: number, amount: number) =>
      owner.post(`${path}/deprecations`, { depreciated_at: inMonth(month), amount }),
    operate: (type: string, month: number, amount = 0) =>
      owner.post(`${path}/operations`, { type, starts_at: inMonth(month), amount, account_code: '1230' }),
  }
}

// After the depreciation the asset stands at 900. Revaluing it to 1200 adds 300 to equipment and
// credits revaluation, while 650.55 is a loss of 249.45 in the result. A sale for 950 gains 50,
// one for 900 leaves no result, and a write-off loses the full 900 whatever amount is sent, here
// 77.
test.each([
  ['reevaluate', 1200, 'in_service', 1200, { equipment: 1300, depreciated: -100, revaluation: -300 }],
  ['reevaluate', 650.55, 'in_service', 650.55, { equipment: 750.55, depreciated: -100, assetResult: 249.45 }],
  ['sell', 950, 'sold', 0, { walkIn: 950, assetResult: -50 }],
  ['sell', 900, 'sold', 0, { walkIn: 900 }],
  ['write_off', 77, 'written_off', 0, { assetResult: 900 }],
])('bought for 1000 and depreciated by 100: %s for %d', async (type, amount, state, latest_price, balances) => {
  const books = await buy()
  await books.depreciate(2, 100)
  await books.operate(type, 3, amount)
  expect(await books.asset()).toMatchObject({ state, latest_price })
  expect(await trialBalance(books)).toEqual({ accrued: -1000, depreciation: 100, ...balances })
  await expectSoundBooks(books)
  // The money of a sale stays in its cash box until the sale itself is deleted.
  expect((await books.owner.delete(books.path)).status).toBe(state === 'in_service' ? 200 : 409)
})

// Raising the first depreciation from 100 to 300 lowers the value before the revaluation from 900
// to 700. Setting it to 800 is then a gain of 100 instead of a loss of 100, and the sale for 700
// still loses 100.
test('a changed entry reposts the later ones, and a deleted asset leaves nothing in the books', async () => {
  const books = await buy({ cash_account_id: null })
  const { owner, path } = books
  const first = (await books.depreciate(2, 100)).body.data
  await books.operate('reevaluate', 3, 800)
  const sale = (await books.operate('sell', 4, 700)).body.data
  await owner.put(`${path}/deprecations/${first.id}`, { amount: 300 })
  const unchanged = { opening: -1000, depreciation: 300, revaluation: -100 }
  expect(await trialBalance(books)).toEqual({ ...unchanged, walkIn: 700, assetResult: 100 })

  await owner.delete(`${path}/operations/${sale.id}`)
  expect(await books.asset()).toMatchObject({
    state: 'in_service',
    latest_price: 800,
    last_reevaluate: { amount: 800 },
  })
  expect(await trialBalance(books)).toEqual({ ...unchanged, equipment: 1100, depreciated: -300 })
  await expectSoundBooks(books)
  await owner.delete(path)
  expect((await owner.get('modules/ga/journals')).body.total).toBe(0)
})

test('what no asset can go through is refused and books nothing', async () => {
  const books = await buy({ purchase_date: inMonth(2), salvage_amount: 200 })
  const { owner, path, depreciate, operate } = books
  await depreciate(3, 800)
  await operate('write_off', 5)
  const before = await trialBalance(books)
  // In order: before the purchase, below the salvage value of 200, a negative amount, after the
  // write-off, a sale ahead of the write-off, a price that leaves 199 after depreciation, and a
  // purchase later than the first depreciation.
  const attempts = [
    () => operate('reevaluate', 1, 2000),
    () => depreciate(4, 0.01),
    () => depreciate(4, -5),
    () => operate('reevaluate', 6, 10),
    () => operate('sell', 4, 10),
    () => owner.put(path, { price: 999 }),
    () => owner.put(path, { purchase_date: inMonth(4) }),
  ]
  for (const attempt of attempts) expect((await attempt()).status, String(attempt)).toBe(422)
  expect(await trialBalance(books)).toEqual(before)
})

// The value goes 1000, 900, 1200, 1150, 1100, 1075. Additions and discounts ignore the period, so
// May's loss of 50 counts, but June's depreciation of 25 shows only in the current value. The
// entry on 15 April proves that the last day is included.
test('the report tells what was posted, and the depreciation before and within its period', async () => {
  const { owner, depreciate, operate } = await buy()
  await owner.post(assets, { ...van, name: 'Untouched' })
  await depreciate(2, 100)
  await operate('reevaluate', 3, 1200)
  await depreciate(4, 50)
  await operate('reevaluate', 5, 1100)
  await depreciate(6, 25)
  const { body } = await owner.get('modules/ams/reports/assets?dep_starts_at=2026-04-01&dep_ends_at=2026-04-15')
  expect(body.assets.data).toMatchObject([
    {
      additions: 300,
      discounts: 50,
      current_value_before_dep: 1250,
      dep_balance_before: 100,
      dep_periodic: 50,
      dep_total: 150,
      asset_current_value: 1075,
    },
    { additions: 0, discounts: 0, current_value_before_dep: 1000, dep_total: 0, asset_current_value: 1000 },
  ])
})

// An asset the clerk may not see answers 404, even if he holds the wider rights to change or
// delete it. Once he can see it, a missing right answers 403. Posting a depreciation needs the
// right to update.
test.each<[PermissionKey[], number[]]>([
  [[], [403, 403, 403, 403, 403]],
  [
    ['ams_assets_view', 'ams_assets_update', 'ams_assets_delete'],
    [404, 404, 404, 404, 404],
  ],
  [
    ['ams_assets_view_all', 'ams_assets_update', 'ams_assets_delete'],
    [200, 200, 403, 403, 403],
  ],
  [
    ['ams_assets_view', 'ams_assets_update_all', 'ams_assets_delete_all'],
    [404, 404, 404, 404, 404],
  ],
  [
    ['ams_assets_view_all', 'ams_assets_update_all'],
    [200, 200, 200, 200, 403],
  ],
  [
    ['ams_assets_view_all', 'ams_assets_delete_all'],
    [200, 200, 403, 403, 200],
  ],
])("with %j, somebody else's asset answers %j", async (keys, statuses) => {
  const { member, path } = await buy()
  const clerk = await member({ apps: ['ams'], keys })
  // The deletion comes last, because after it the other requests would no longer find the asset.
  const answers = [
    await clerk.get(path),
    await clerk.get(`${path}/operations`),
    await clerk.put(path, { name: 'Truck' }),
    await clerk.post(`${path}/deprecations`, { depreciated_at: inMonth(2), amount: 1 }),
    await clerk.delete(path),
  ]
  expect(answers.map(({ status }) => status)).toEqual(statuses)
})
