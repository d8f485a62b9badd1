import { exactSum, sumOf } from '@contract/values'
import { expect } from 'vitest'
import { trialBalance } from './books'
import type { newCompany } from './company'

type Company = Awaited<ReturnType<typeof newCompany>>

/**
 * Checks that lists and reports of purchases, stock, money and assets agree with the books. Nothing may have been
 * booked by hand.
 */
export const agreeingFigures = async (here: Company) => {
  const read = async (path: string) => {
    const { status, body } = await here.owner.get(`${path}${path.includes('?') ? '&' : '?'}branch_id=all`)
    expect(status, path).toBe(200)
    return body
  }
  /** All pages of a list. `rows` finds the rows in the answer. */
  const all = async (path: string, rows = (body: any) => body) => {
    const found: any[] = []
    for (let page = 1, last = 1; page <= last; page++) {
      const part = rows(await read(`${path}${path.includes('?') ? '&' : '?'}page=${page}`))
      found.push(...part.data)
      last = part.last_page
    }
    return found
  }
  const balances = await trialBalance(here)
  const balance = (...roles: string[]) => exactSum(roles.map(role => balances[role] ?? 0))

  // Stock: by warehouse, by item, and after the last movement on every shelf.
  const shelves = await all('modules/wsm/reports/item-avg-costs')
  expect(sumOf(shelves, 'avg_cost')).toBe(balance('inventory'))
  expect(sumOf(await all('modules/wsm/reports/warehouse-avg-costs'), 'avg_cost')).toBe(balance('inventory'))
  for (const { item_id, warehouse_id, total_stock, avg_cost } of shelves) {
    const history = await all(
      `modules/wsm/reports/item-history?item_id=${item_id}&warehouse_id=${warehouse_id}`,
      body => body.reports,
    )
    expect(history.at(-1)).toMatchObject({ stock_after: total_stock, cost_after: avg_cost })
  }

  // What the company owes its suppliers, and what it has bought.
  const suppliers = await read('modules/pms/reports/supplier-balance')
  const owed = sumOf(suppliers.records.data, 'total_amount')
  expect(suppliers.totals.total_amount).toBe(owed)
  const bought = await all('modules/pms/invoices')
  const published = bought.filter(({ is_draft, canceled }) => !is_draft && !canceled)
  const taxed = await all('modules/pms/reports/item-tax-details', ({ invoices, records }) => ({
    ...invoices,
    data: records,
  }))
  expect(sumOf(taxed, 'total_tax')).toBe(sumOf(published, 'currency_tax'))
  const { invoices } = await read('modules/pms/reports/overview')
  expect(invoices.total_amount).toBe(sumOf(published, 'currency_total'))

  // Taxes, wallets and assets.
  const { purchasesRecords } = (await read('modules/ga/reports/tax-details')).data
  expect(sumOf(purchasesRecords, 'total_tax')).toBe(balance('vatIn'))
  const { currenciesTotals } = await read('modules/general-finances/reports/overview')
  // A wallet has no account until money has passed through it. A check that is still being collected has moved none.
  const wallets = [
    ...(await all('modules/common/resources/treasuries')),
    ...(await all('modules/common/resources/bank-accounts')),
  ].filter(({ account }) => account)
  expect(sumOf(currenciesTotals, 'total_amount')).toBe(exactSum(wallets.map(({ account }) => account.total_amount)))
  const inService = (await all('modules/ams/assets')).filter(({ state }) => state === 'in_service')
  const reported = await all('modules/ams/reports/assets', body => body.assets)
  expect(sumOf(inService, 'latest_price')).toBe(balance('equipment', 'depreciated'))
  expect(sumOf(reported, 'asset_current_value')).toBe(balance('equipment', 'depreciated'))
}
