import { sql, type SQL } from 'drizzle-orm'
import { expect } from 'vitest'
import { asOwner } from '../core/callers'
import type { Context } from '../core/context'

type Company = Pick<Context, 'database' | 'tenant'>

export const rowsOf = async <Row = Record<string, any>>({ db }: Context, query: SQL) =>
  ((await db.execute(query)) as unknown as { rows: Row[] }).rows

/** Something that holds after any sequence of operations: it answers the cases in which it does not. */
type Invariant = (context: Context) => Promise<unknown[]>

const allLines = (context: Context) =>
  rowsOf(
    context,
    sql`select id, journal_id, account_id, date, debit, credit, currency_debit, currency_credit from journal_lines order by id`,
  )

/** An invariant: posting these sources again changes no line. */
export const repostsAlike =
  (repost: (context: Context) => Promise<unknown>): Invariant =>
  async context => {
    const before = (await allLines(context)).map(line => JSON.stringify(line))
    await repost(context)
    const after = (await allLines(context)).map(line => JSON.stringify(line))
    return [...before.filter(line => !after.includes(line)), ...after.filter(line => !before.includes(line))]
  }

/** An invariant: the query finds no row. */
export const none =
  (query: SQL): Invariant =>
  context =>
    rowsOf(context, query)

/** The balance of a standard account in SQL, debit above zero, without what was booked by hand. */
export const automaticBalance = (role: string) => sql`(
  select coalesce(sum(currency_debit - currency_credit), 0) from journal_lines
  join journals on journals.id = journal_id and kind is not null
  where account_id = (select id from accounts where role = ${role}))`

/** Each app that moves money or goods adds its own. */
const invariants: Record<string, Invariant> = {
  'every journal balances': none(sql`
    select journal_id from journal_lines group by 1 having sum(currency_debit) <> sum(currency_credit)`),
  'lines stand on leaves, with the date and branch of their journal': none(sql`
    select line.id from journal_lines line join accounts on accounts.id = account_id join journals on journals.id = journal_id
    where not is_branch or line.date <> journals.date or line.branch_id <> journals.branch_id`),
  'the inventory account is the value of the stock': none(sql`
    select coalesce(sum(value), 0) from stock_movements having coalesce(sum(value), 0) <> ${automaticBalance('inventory')}`),
  'stock is never below zero, and worth nothing at zero': none(sql`
    select * from (
      select id, sum(quantity) over shelf as stock, sum(value) over shelf as value from stock_movements
      window shelf as (partition by item_id, warehouse_id order by day, transaction_id, id)
    ) running where stock < 0 or value < 0 or (stock = 0 and value <> 0)`),
  'a serial number is in one place at most': none(sql`
    select serial from stock_movements, jsonb_array_elements_text(serial_numbers) serial
    group by item_id, serial having sum(sign(quantity)) not in (0, 1)`),
}

export const expectSoundBooks = (company: Company) =>
  asOwner(company, async context => {
    for (const [name, broken] of Object.entries(invariants)) expect(await broken(context), name).toEqual([])
  })

/** The balances that are not zero, debit above zero: standard accounts by their role, the others by their name. */
export const trialBalance = (company: Company) =>
  asOwner(company, async context => {
    const rows = await rowsOf<{ account: string; balance: number }>(
      context,
      sql`select coalesce(role, name->>'en') as account, sum(currency_debit - currency_credit) as balance
        from journal_lines join accounts on accounts.id = account_id
        group by 1 having sum(currency_debit - currency_credit) <> 0`,
    )
    return Object.fromEntries(rows.map(({ account, balance }) => [account, balance]))
  })
