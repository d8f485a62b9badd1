import { sql, type SQL } from 'drizzle-orm'
import { accounts, journalLines, journals } from '../books/tables'

// What a customer or supplier still owes of each document, where foreign money on account has settled some.

interface ForeignDebts {
  /** The side on which these accounts grow. */
  side: 'debit' | 'credit'
  /** The class of the documents. */
  type: string
  /** The company's currency. */
  base: string
  /**
   * What foreign documents leave open, or parts of them: rows of `id`, `part`, `account_id`, `currency`, `since` (when
   * it is due), `open` and, in the company's currency by the document's own rate, `owed`.
   */
  open: SQL
  /** Which lines of the accounts count, such as those of a branch. */
  lines: SQL
}

/**
 * A debt in dollars is settled by dollars, the oldest first, whatever each of them was worth on its day. On the account of
 * somebody who has a foreign currency, credit that this leaves settles what he owes in others. What the youngest documents
 * then still ask for is worth what the account has left. Gives rows of `id` and `part`, with what is `owed` of them, and how
 * much is `settled` by its own rate.
 */
export const worthsLeft = ({ side, type, base, open, lines }: ForeignDebts) => {
  const { account_id, account_amount, currency_code, journal_id } = journalLines
  const own = sql`nullif(${accounts.currency}, ${base})`
  const grown = side === 'debit' ? sql`1` : sql`-1`
  const amount = sql`(${journalLines.debit} - ${journalLines.credit})`
  const counted = sql`(case when ${own} <> ${currency_code} then ${account_amount} else ${amount} end)`
  const worth = sql`(${journalLines.currency_debit} - ${journalLines.currency_credit})`
  const shareInOwn = sql`(
    select sum(abs(${account_amount})) / sum(${journalLines.debit} + ${journalLines.credit})
    from ${journals} join ${journalLines} on ${journal_id} = ${journals.id}
    where source_type = ${type} and source_id = document.id and ${account_id} = document.account_id and ${currency_code} = document.currency)`
  const youngestFirst = sql`order by since desc, id desc rows unbounded preceding`
  return sql`(
    with document as materialized (${open}), held as (
      select account_id, coalesce(${own}, ${currency_code}) as unit, ${currency_code} as currency,
        ${grown} * sum(${amount}) as amount, ${grown} * sum(${counted}) as counted, ${grown} * sum(${worth}) as worth,
        min(${worth} / nullif(${counted}, 0)) as lowest, max(${worth} / nullif(${counted}, 0)) as highest
      from ${journalLines} join ${accounts} on ${accounts.id} = account_id
      where account_id in (select account_id from document) and (${own} is not null or ${currency_code} <> ${base}) and ${lines}
      group by 1, 2, 3
    ), asked as (
      select document.*, unit, open * case when unit = currency then 1 else ${shareInOwn} end as counted,
        greatest(0, least(open, amount + open - sum(open) over (partition by account_id, currency ${youngestFirst}))) / open as part_left
      from document join held using (account_id, currency) where open > 0
    ), beside as (
      -- What each account has in all its currencies beside these documents. Below zero it is credit.
      select account_id, unit, sum(worth) as worth, min(lowest) as lowest, max(highest) as highest,
        sum(counted * part) as undocumented, coalesce(sum(counted * part) filter (where currency <> ${base}), 0) as foreign_part,
        coalesce(sum(worth * part) filter (where currency = ${base}), 0) as base_part
      from held left join (select account_id, currency, sum(open) as open from asked group by 1, 2) documents using (account_id, currency),
        lateral (select case when amount > 0 then greatest(0, 1 - coalesce(open, 0) / amount) else 1 end as part) beside
      group by 1, 2
    ), kept as (
      select asked.*, greatest(0, least(counted * part_left, undocumented + sum(counted * part_left) over (partition by account_id, unit)
        + counted * part_left - sum(counted * part_left) over (partition by account_id, unit ${youngestFirst}))) as kept
      from asked join beside using (account_id, unit)
    ), factors as (
      select account_id, unit, coalesce(greatest(0, worth - others) / nullif(stated, 0), 0) as factor
      -- What no document tells of is worth what it is in the company's currency, and otherwise as much as this currency ever
      -- was. A few cents are only left by rounding.
      from beside join (
        select account_id, unit, sum(owed) as documented, sum(kept * owed / counted) as stated from kept group by 1, 2
      ) sums using (account_id, unit), lateral (
        select least(foreign_part * lowest, foreign_part * highest) as least_worth, greatest(foreign_part * lowest, foreign_part * highest) as most_worth
      ) bounds, lateral (select case when undocumented > 0.05
        then base_part + least(greatest(worth - documented - base_part, least_worth), most_worth) else 0 end as others) unexplained
    )
    select id, part, owed * kept / counted * factor as owed, owed * (1 - kept / counted) as settled
    from kept join factors using (account_id, unit))`
}
