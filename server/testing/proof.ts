import { sumOf } from '@contract/values'
import { sql, type SQL } from 'drizzle-orm'
import type { Context } from '../core/context'
import type { Caller } from './company'
import type { Operation, Tools } from './random-tools'

/** Something that must hold after any sequence of operations. Returns the cases that break it. */
export type Invariant = (context: Context) => Promise<unknown[]>

/** Sales in the company's currency, as an app's own pages show them. Returns are above zero. */
export interface Sold {
  /** With tax. */
  sales: number
  returns: number
  paid: number
  /** After discounts and returns, without tax. */
  net: number
  tax: number
  /** What has been booked on the credit side of the accounts for sales and returns. */
  subtotals: number
}

/** What an app's `proof.ts` adds to the tests of the whole suite. */
export interface Proof<Own extends string> {
  invariants?: Record<string, Invariant>
  /** Rows of `customer_id`, `currency` and `amount`: what customers still owe on the app's documents. */
  owed?: SQL
  /** The API paths of the app's records in the random trade, by names of their own. */
  paths?: Record<Own, string>
  /** Operations that the random trade does with them, valid and invalid ones. */
  trade?: (tools: Tools<Own>) => Operation[] | Promise<Operation[]>
  /** The app's sales, if they are not on invoices. */
  sold?: (owner: Caller) => Promise<Partial<Sold>>
  /** The query with which the page of a report opens, if it does not ask for all time. */
  openings?: [path: RegExp, query: string][]
}

/**
 * What has been paid for sales that are paid at once. Read from the list of payments, because the finance department
 * may have canceled some.
 */
export const paidOnTheSpot = async (owner: Caller, sales: { id: number; model_name?: string }[]) => {
  const payments: { status: string; amount: number }[] = []
  for (const { id, model_name } of sales) {
    const ofSale = `payable_type=${encodeURIComponent(model_name!)}&payable_id=${id}`
    payments.push(...(await owner.get(`modules/common/sales/scheduled-payments?${ofSale}`)).body.data)
  }
  return sumOf(
    payments.filter(({ status }) => status === 'completed'),
    'amount',
  )
}

export const defineProof = <Own extends string = never>(proof: Proof<Own>): Proof<any> => proof

export const rowsOf = async <Row = Record<string, any>>({ db }: Context, query: SQL) =>
  ((await db.execute(query)) as unknown as { rows: Row[] }).rows

const allLines = (context: Context) =>
  rowsOf(
    context,
    sql`select id, journal_id, account_id, date, debit, credit, currency_debit, currency_credit from journal_lines order by id`,
  )

/** An invariant: posting these sources again must change no line of the books. */
export const repostsAlike =
  (repost: (context: Context) => Promise<unknown>): Invariant =>
  async context => {
    const before = (await allLines(context)).map(line => JSON.stringify(line))
    await repost(context)
    const after = (await allLines(context)).map(line => JSON.stringify(line))
    return [...before.filter(line => !after.includes(line)), ...after.filter(line => !before.includes(line))]
  }

/** An invariant: the query must find no row. */
export const none =
  (query: SQL): Invariant =>
  context =>
    rowsOf(context, query)

/** SQL that finds what a document has left in other tables. Its id is a column of the outer query. */
export const tracesOf = (type: string, id: SQL) => {
  const named = (table: string, by: string) =>
    sql`exists (select from ${sql.identifier(table)} trace
      where trace.${sql.identifier(`${by}_type`)} = ${type} and trace.${sql.identifier(`${by}_id`)} = ${id}`
  return {
    journal: sql`${named('journals', 'source')})`,
    payment: sql`${named('scheduled_payments', 'payable')})`,
    note: sql`${named('stock_transactions', 'reference')} and trace.state <> 'canceled')`,
  }
}

/**
 * An invariant: notes in this state have moved exactly the goods of these documents. `goods` gives rows of
 * `document_id`, `item_id` and `quantity`.
 */
export const movedExactly = (type: string, goods: SQL, state = 'completed') =>
  none(sql`
    select * from (select document_id, item_id, sum(quantity) as quantity from (${goods}) goods group by 1, 2) wanted
    full join (
      select reference_id as document_id, item_id, sum(line.quantity) as quantity from stock_transaction_items line
      join stock_transactions note on note.id = transaction_id
      where reference_type = ${type} and state = ${state} group by 1, 2
    ) moved using (document_id, item_id, quantity) where wanted is null or moved is null`)

/** SQL for the balance of a standard account without entries by hand. Debit is above zero. */
export const automaticBalance = (role: string, source = sql`true`) => sql`(
  select coalesce(sum(currency_debit - currency_credit), 0) from journal_lines
  join journals on journals.id = journal_id and kind is not null and ${source}
  where account_id = (select id from accounts where role = ${role}))`

/** SQL for the sources of foreign money that names no document. On its account it may count in another currency. */
export const freeMoney = sql`(
  select source_type, source_id from journals join journal_lines on journal_id = journals.id where on_account)`

/** SQL for the company's currency. */
export const baseCode = sql`(select coalesce(
  (select nullif(value #>> '{}', '') from settings where "group" = 'general' and key = 'app_currency'), 'EGP'))`

/** SQL for the decimals of the company's currency. */
export const baseDecimals = sql`(select decimals from currencies where code = ${baseCode})`

export const today = new Date().toISOString().slice(0, 10)
/** A period up to today, as pages send it. */
export const since = (first: string, name = 'date_range') => `${name}[]=${first}&${name}[]=${today}`
/**
 * The beginning of a period that is never empty: on the first day of a month, reports of that month or year have
 * nothing to show yet.
 */
export const monthAgo = new Date(Date.now() - 28 * 864e5).toISOString().slice(0, 10)
