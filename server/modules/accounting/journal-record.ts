/*
 * Builds the journal as it is answered: the stored row with its lines, their accounts and cost
 * centers, and totals computed from the lines. The records nest, shares in lines and lines in the
 * journal. Computed fields rely on what the inner records have loaded: cost_center needs
 * cost_centers, and the totals need items.
 */
import { roundMoney, sumMoney } from '@contract/money'
import { valueCasts } from '@contract/values'
import { sql } from 'drizzle-orm'
import { many, one, record, type RecordFrom, type RecordOf } from '../../core/record'
import { accountRecord, costCenterRecord, journalHead } from '../books'
import { costShares, journalLines, journals } from '../books/tables'

const shareRecord = record(costShares, { center: one('center_id', () => costCenterRecord) })

const lineWithShares = record(journalLines, {
  account: one('account_id', () => accountRecord),
  // Puts the share's figures under pivot, beside the center's own fields. sharesOf in journals.ts
  // reads this shape back when stored lines are compared with new ones.
  cost_centers: async (context, rows) =>
    (await many(() => shareRecord, 'line_id')(context, rows)).map(shares =>
      shares.map(({ center, center_id, percentage, amount }) => ({
        ...center!,
        pivot: { center_id, percentage, amount },
      })),
    ),
})
type Line = RecordOf<typeof journalLines, typeof lineWithShares.fields>

/**
 * Null for a line marked as split between several centers, even if it has just one share, and for
 * a line without shares.
 */
const onlyCenter = ({ multi_centers, cost_centers }: Line) => (multi_centers ? null : (cost_centers.at(0) ?? null))

const lineRecord = record(journalLines, {
  ...lineWithShares.fields,
  cost_center: (_, __, lines: Line[]) => lines.map(onlyCenter),
  cost_center_id: (_, __, lines: Line[]) => lines.map(line => onlyCenter(line)?.id ?? null),
})

type WithLines = typeof journals.$inferSelect & { items: Line[] }

const worthOf = ({ items }: WithLines) =>
  valueCasts.number(
    items.reduce((sum, line) => sum + line.currency_credit, 0),
    3,
  )

/**
 * Both sides are equal. If the lines have several currencies, only their values in the company's currency can be added.
 */
const totalOf = (journal: WithLines) =>
  journal.items.every(line => line.currency_code === journal.currency)
    ? sumMoney(
        journal.items.map(line => line.credit),
        journal.currency,
      )
    : roundMoney(worthOf(journal) / journal.currency_rate, journal.currency)

/** How the source of an automatic journal has split its amount between cost centers, taken from the journal's lines. */
const sourceOf = (journal: WithLines) => {
  // The first line with cost centers supplies both amount and shares. Without such a line the
  // journal's total is the amount and the list stays empty.
  if (!journal.source_type) return null
  const split = journal.items.find(line => line.cost_centers.length)
  return {
    amount: split ? split.debit + split.credit : totalOf(journal),
    centralized_costs: split?.cost_centers.map(({ pivot, ...center }) => ({ ...center, cost: pivot })) ?? [],
  }
}

export const journalRecord = record(journals, {
  ...journalHead.fields,
  items: many(
    () => lineRecord,
    'journal_id',
    lines => [sql`${lines.order}`],
  ),
  // A USD journal at rate 50 that also has an EGP line, with credits worth 5,000 in the company's
  // currency, totals 5,000 / 50 = 100.
  debit_total: (_, __, records: WithLines[]) => records.map(totalOf),
  credit_total: (_, __, records: WithLines[]) => records.map(totalOf),
  currency_credit: (_, __, records: WithLines[]) => records.map(worthOf),
  source: (_, __, records: WithLines[]) => records.map(sourceOf),
})

export type Journal = RecordFrom<typeof journalRecord>
