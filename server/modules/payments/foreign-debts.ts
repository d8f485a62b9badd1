import { sql, type SQL } from 'drizzle-orm'
import { accounts, journalLines, journals } from '../books/tables'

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
 * A debt in dollars is settled by dollars, the oldest first, whatever each of them was worth on its day. What the youngest
 * documents then still ask for is worth what the account has left of these dollars. Gives rows of `id` and `part`, with what
 * is `owed` of them, and how much is `settled` by its own rate.
 */
export const worthsLeft = ({ side, type, base, open, lines }: ForeignDebts) => {
  const { account_id, account_amount, currency_code, journal_id } = journalLines
  const own = sql`nullif(${accounts.currency}, ${base})`
  const grown = side === 'debit' ? sql`1` : sql`-1`
  const counted = sql`(case when ${own} <> ${currency_code} then ${account_amount} else ${journalLines.debit} - ${journalLines.credit} end)`
  const worth = sql`(${journalLines.currency_debit} - ${journalLines.currency_credit})`
  const shareInOwn = sql`(
    select sum(abs(${account_amount})) / sum(${journalLines.debit} + ${journalLines.credit})
    from ${journals} join ${journalLines} on ${journal_id} = ${journals.id}
    where source_type = ${type} and source_id = document.id and ${account_id} = document.account_id and ${currency_code} = document.currency)`
  return sql`(
    with document as materialized (${open}), held as (
      select account_id, ${own} as own, coalesce(${own}, ${currency_code}) as unit, ${grown} * sum(${counted}) as amount, ${grown} * sum(${worth}) as worth,
        min(${worth} / nullif(${counted}, 0)) as lowest, max(${worth} / nullif(${counted}, 0)) as highest
      from ${journalLines} join ${accounts} on ${accounts.id} = account_id
      where account_id in (select account_id from document) and (${own} is not null or ${currency_code} <> ${base}) and ${lines}
      group by 1, 2, 3
    ), asked as (
      select held.*, owed, open * case when unit = document.currency then 1 else ${shareInOwn} end as counted, since, id, part
      from document join held on held.account_id = document.account_id and (own is not null or unit = document.currency)
      where open > 0
    ), kept as (
      select *, greatest(0, least(counted, amount + counted - sum(counted) over (
        partition by account_id, unit order by since desc, id desc rows unbounded preceding))) as kept
      from asked
    ), sums as (
      select account_id, unit, worth, lowest, highest, amount - sum(counted) as undocumented, sum(owed) as documented,
        sum(kept * owed / counted) as stated
      from kept group by account_id, unit, amount, worth, lowest, highest
    ), factors as (
      select account_id, unit, coalesce(greatest(0, worth - others) / nullif(stated, 0), 0) as factor
      -- What no document tells of is worth as much as this currency ever was. A few cents are only left by rounding.
      from sums, lateral (select case when undocumented > 0.05
        then least(greatest(worth - documented, undocumented * lowest), undocumented * highest) else 0 end as others) beside
    )
    select id, part, owed * kept / counted * factor as owed, owed * (1 - kept / counted) as settled
    from kept join factors using (account_id, unit))`
}
