/*
 * Checks `returnsOf` with one answer for three groups on the page and a fourth that only the
 * statistics and collections know.
 */
import { expect, test } from 'vitest'
import { returnsOf } from './returns'

/**
 * The collection in the row is 0 on purpose: the 50 expected for "Unknown" can only come from
 * `agencyCollections`.
 */
const row = (referral: string | null, sales: number, due: number) => ({
  referral,
  client_name: referral,
  total_sales_item_amount: sales,
  total_sales_due_amount: due,
  total_sales_collection: 0,
})
const statistic = (referral: string | null, has_sales: number, total_customers: number, customers_cost: number) => ({
  referral,
  has_sales,
  total_customers,
  customers_cost,
})

// "SMS" is on another page.
const { rows, total } = returnsOf(
  {
    reports: { data: [row('Google', 900, 300), row(null, 50, 0), row('Email', 0, 0)] },
    totalSales: { total_sales: 1000, total_due: 300 },
    totalCollection: { total_collection: 0 },
    agencyCollections: { Unknown: { total_sales_collection: 50 }, SMS: { total_sales_collection: -50 } },
    customerStatistics: [
      statistic('Google', 1, 1, 100),
      statistic('Google', 0, 3, 200),
      statistic('Email', 0, 2, 60),
      statistic('SMS', 1, 2, 40),
    ],
  },
  'referral',
)

test('a group has its costs and returns, and 0 where there is nothing to divide by', () => {
  // Google has cost 300 for 4 customers, 1 of them a buyer: 75 per lead, 300 per buyer and 25%
  // conversion. Its return is (900 - 300) / 300 = 2. Email cost 60 and sold nothing, so its return
  // is -1.
  expect(rows).toMatchObject([
    { cost_per_lead: 75, cost_per_buyer: 300, conversion: 25, roi: 2, shares: { sales: 90, cost: 75 } },
    { id: 'Unknown', collection: 50, cost_per_lead: 0, conversion: 0, roi: 0, shares: { collection: 0 } },
    { cost_per_lead: 30, cost_per_buyer: 0, roi: -1 },
  ])
})

test('the totals are those of all groups, whatever the page shows, and each ratio is that of its row', () => {
  // The 400 includes 40 for "SMS", and 3 of 8 customers are buyers. The return is (1000 - 400) /
  // 400 = 1.5.
  expect(total).toEqual({
    sales: 1000,
    due: 300,
    roi: 1.5,
    collection: 0,
    cost: 400,
    customers: 8,
    buyers: 3,
    conversion: 37.5,
    cost_per_lead: 50,
    cost_per_buyer: 400 / 3,
  })
})
