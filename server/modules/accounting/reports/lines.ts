import { sql } from 'drizzle-orm'
import { asId } from '../../../core/query'
import type { ReportScope } from '../../../core/report'
import { sumsByAccount } from '../../books'
import { costCenters, costShares, journalLines } from '../../books/tables'

/** Whoever may see the finance reports may also see the accounting statements. */
export const forAccountants = { can: 'gf_view_reports' } as const

/**
 * The journal lines for all statements, under the name of their table. Only those of the branch. With a cost center,
 * only the part that it and the centers below it have to bear.
 */
export const bookedLines = ({ branch, context }: ReportScope) => {
  const center = asId(context.query.cost_center_id)
  if (!center) return sql`(select * from ${journalLines} where ${branch(journalLines.branch_id)}) journal_lines`
  return sql`(
    with recursive centers as (
      select id from ${costCenters} where id = ${center}
      union select below.id from ${costCenters} below join centers on below.parent_id = centers.id
    )
    select id, journal_id, account_id, date, notes, currency_code,
      sign(debit) * borne.amount as debit, sign(currency_debit) * borne.base_amount as currency_debit,
      sign(credit) * borne.amount as credit, sign(currency_credit) * borne.base_amount as currency_credit
    from ${journalLines} join (
      select line_id, sum(amount) as amount, sum(base_amount) as base_amount from ${costShares}
      where center_id in (select id from centers) group by 1
    ) borne on line_id = id
    where ${branch(journalLines.branch_id)}) journal_lines`
}

/**
 * Each account's debits and credits in the company's currency: `debit_before` and `credit_before` of the time before the
 * period, `debit` and `credit` of the period. They are empty where it has no lines.
 */
export const turnovers = (scope: ReportScope, narrowed = sql`true`) => {
  const earlier = scope.before(journalLines.date)
  const sides = ['debit', 'credit'].map(side => {
    const sum = sql`sum(currency_${sql.raw(side)})`
    return sql`${sum} filter (where ${earlier}) as ${sql.raw(side)}_before, ${sum} filter (where not ${earlier}) as ${sql.raw(side)}`
  })
  const until = sql`${scope.until(journalLines.date)} and ${narrowed}`
  return sql`${sumsByAccount(sql.join(sides, sql`, `), until, bookedLines(scope))} turnovers`
}
