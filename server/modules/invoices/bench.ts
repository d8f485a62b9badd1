/*
 * Measures how invoices perform in a large company and in one that is just starting. It first
 * fills the tables with 100,000 invoices, then times list pages, publishing and the reports on
 * them. The growth of a new company comes last, because it is about a database that already holds
 * the large one.
 */
import { sql } from 'drizzle-orm'
import { defineBench, print, type BenchTools } from '../../testing/bench'
import { reportsBench } from './reports/bench'

const path = 'modules/invoices/invoices'

/**
 * The database has statistics about the existing companies. This shows whether it notices in time that a new one grows.
 */
const enterFirstThousand = async ({ newcomer }: BenchTools) => {
  const { owner } = await newcomer()
  const make = async (name: string, values: object) =>
    (await owner.post(`modules/common/resources/${name}`, values)).body.data.id
  const item_id = await make('items', { name: 'Item', price: 100, cost: 60 })
  const items = Array.from({ length: 5 }, () => ({ item_id, name: 'Item', quantity: 1, currency_price: 100 }))
  // Kept outside the function so that numbering goes on from one hundred to the next, giving each
  // customer a name and phone of its own, from 01010000000 to 01010000999.
  let entered = 0
  const enterHundred = async () => {
    const started = performance.now()
    for (const end = entered + 100; entered < end; entered++) {
      const contacts = [{ name: 'Hala', contact_phone: `010${10_000_000 + entered}` }]
      const customer = { company_name: `Customer ${entered}`, country_code: 'EG', referral: 'other', contacts }
      const invoiceable_id = await make('customers', customer)
      await owner.post(path, { invoiceable_id, is_draft: false, currency: 'EGP', items })
    }
    // The report is part of the measured time, so a slow plan for it shows up as well.
    await owner.get('modules/invoices/reports/balances')
    return performance.now() - started
  }
  // The first call enters invoices 0 to 99, the loop eight more hundreds, and the last call 900 to
  // 999. If the first takes 4 seconds and the last 5, the figure is 125 %.
  const first = await enterHundred()
  while (entered < 900) await enterHundred()
  const last = await enterHundred()
  print('The last hundred of 1,000 invoices and a report, beside the first', (last / first) * 100, '%', { atMost: 150 })
}

export default defineBench(async tools => {
  const { owner, fill, figure } = tools
  // The order matters, as invoices pick their customers by id and lines pick items and invoices.
  // Invoices lie ten minutes apart and end now, so they span almost two years. Five lines of 100
  // match the 500 written as each total.
  await fill(
    sql`insert into customers (company_name, country_code, referral)
      select 'Customer ' || n, 'EG', 'other' from generate_series(1, 100000) n`,
    sql`insert into items (name, price, cost) select 'Item ' || n, 100, 60 from generate_series(1, 1000) n`,
    sql`insert into invoices (branch_id, display_id, is_draft, invoice_date, member_id, customer_id, to_name, currency,
        currency_rate, currency_subtotal, subtotal, currency_total, total)
      select (select min(id) from branches), 1000 + n, false, now() - (100000 - n) * interval '10 minutes', ${owner.id},
        (select min(id) from customers) + n % 100000, 'Customer ' || n % 100000, 'EGP', 1, 500, 500, 500, 500
      from generate_series(1, 100000) n`,
    sql`insert into invoice_items (invoice_id, position, item_id, name, quantity, currency_rate, currency_price, price,
        currency_amount, amount, net_amount)
      select id, n, (select min(id) from items) + (id * 5 + n) % 1000, 'Item', 1, 1, 100, 100, 100, 100, 100
      from invoices, generate_series(0, 4) n`,
  )

  // Page 40 at 15 a page skips 39 * 15 = 585 rows, which is the offset of the baseline.
  await figure('A page of 100,000 invoices with 500,000 lines', () => owner.get(`${path}?page=40`), {
    baseline: sql`select * from invoices where type = 'invoices' order by id desc limit 15 offset 585`,
    atMost: 50,
  })
  await figure('The same, only those unpaid', () => owner.get(`${path}?status=unpaid`))

  // Customer and items come from a listed invoice, so the ids exist. The 20 lines go round its
  // items again and again.
  const [{ customer_id, items }] = (await owner.get(path)).body.data
  const lines = Array.from({ length: 20 }, (_, index) => ({
    item_id: items[index % items.length].item_id,
    name: 'Item',
    quantity: 2,
    currency_price: 100,
    currency_cost: 60,
    tax_value: 14,
  }))
  await figure(
    'Publishing an invoice of 20 lines, with its journal',
    () => owner.post(path, { invoiceable_id: customer_id, is_draft: false, currency: 'EGP', items: lines }),
    { atMost: 60 },
  )

  await reportsBench(tools)
  await enterFirstThousand(tools)
})
