/*
 * Fills the books with a million journal lines and 100,000 customers, then measures several
 * accounting reports on them. The three inserts build on each other: accounts, then journals, then
 * two lines for each journal. The loop afterwards requests the reports as the owner, from the
 * first of January on, and hands figure the limits for each.
 */
import { sql } from 'drizzle-orm'
import { defineBench } from '../../testing/bench'

const lines = 1_000_000
const customers = 100_000

/** Four years of journals. Each has a debit for a customer and a credit for sales. */
export default defineBench(async ({ owner, fill, figure }) => {
  // The order matters. A line finds its customer at max(id) minus the journal's id modulo 100,000,
  // which hits customers only while they are the newest accounts. The journal with id 12,345 gets
  // the amount 3,345.25, as a debit for side 0 and as a credit for side 1.
  await fill(
    sql`
      insert into accounts (code, name, is_debtor, is_branch, parent_id)
      select '123' || lpad(n::text, 6, '0'), jsonb_build_object('en', 'Customer ' || n, 'ar', 'عميل ' || n), true, true, id
      from generate_series(1, ${customers}::int) n, accounts where role = 'customers'`,
    sql`
      insert into journals (code, date, branch_id, currency)
      select 'B' || n, now() - (${lines / 2}::int - n) * interval '4 minutes', (select min(id) from branches), 'EGP'
      from generate_series(1, ${lines / 2}::int) n`,
    sql`
      insert into journal_lines (journal_id, "order", account_id, date, branch_id, debit, credit, currency_debit, currency_credit, currency_code, currency_rate)
      select id, side, case when side = 0 then (select max(id) from accounts) - id % ${customers}::int
          else (select id from accounts where role = 'sales') end,
        date, branch_id, amount * (1 - side), amount * side, amount * (1 - side), amount * side, 'EGP', 1
      from (select *, id % 9000 + 0.25 as amount from journals) journals, generate_series(0, 1) side`,
  )

  const start = `${new Date().getFullYear()}-01-01`
  const sides = sql`sum(currency_debit) as debit, sum(currency_credit) as credit`
  const baseline = sql`
    select sum(debit), sum(credit) from (
      select account_id, date < ${start}::timestamptz, ${sides} from journal_lines group by 1, 2) sums`
  /** The balance sheet names each of them. */
  const named = sql`
    select json_agg(found)::text from (
      select id, code, name, debit, credit from accounts
      left join (select account_id, ${sides} from journal_lines group by 1) sums on account_id = id order by code) found`
  const limits = { baseline, atMostTimes: 1.5, atMost: 1000 }
  // A company of that size has a server. The embedded database takes its time to hand 100,000 accounts over.
  const whole = process.env.DATABASE_URL ? limits : { atMostTimes: 2, atMost: 1500 }
  // The balance sheet spreads whole first, so that named replaces its baseline. Entries without a
  // third item take limits.
  for (const [name, path, own] of [
    ['Trial balance', 'accounts-trial-balance'],
    ['Balance sheet', 'balance-sheet', { ...whole, baseline: named }],
    ['Income statement', 'income-statement'],
    ['Dashboard', 'overview'],
    ['A page of the ledger', 'ledger'],
  ] as const)
    await figure(
      `${name} over ${lines} journal lines`,
      () => owner.get(`modules/ga/reports/${path}?date_range[]=${start}&page=20`),
      own ?? limits,
    )
})
