/*
 * Holds the shape of a journal line while it is edited and turns it into what is sent to the
 * server. A form starts from newLine, adds up a side with totalOf and sends each line through
 * sentLine, which settles how the amount is split over cost centers. accountsOn works on saved
 * journals instead.
 */
import { sumMoney } from '@contract/money'
import type { Journal } from '@server/modules/accounting/journal-record'
import type { SplitRow } from './cost-split'

export type Side = 'debit' | 'credit'

/** A journal line in the form. */
export interface JournalLine {
  account: { id: number; code: string; name: string } | null
  notes?: string | null
  debit: number | null
  credit: number | null
  multi_centers: boolean
  cost_center: SplitRow | null
  cost_centers: SplitRow[]
}

export const newLine = (): JournalLine => ({
  account: null,
  debit: 0,
  credit: 0,
  multi_centers: false,
  cost_center: null,
  cost_centers: [],
})

/**
 * Takes the credit if it is not zero, otherwise the debit: debit 250 and credit 0 give 250. Null
 * on both sides gives 0.
 */
export const lineAmount = ({ debit, credit }: JournalLine) => credit || debit || 0

export const totalOf = (lines: JournalLine[], side: Side, currency: string) =>
  sumMoney(
    lines.map(line => line[side] ?? 0),
    currency,
  )

export const sentLine = (line: JournalLine, order: number) => {
  const { account, notes, debit, credit, multi_centers, cost_center } = line
  // A single center is sent as a split of one part that carries 100 percent and the whole amount.
  // Without a center the split is empty. With multi_centers on, this value is ignored and the
  // pivots of the chosen centers are sent.
  const whole = cost_center ? [{ center_id: cost_center.id, percentage: 100, amount: lineAmount(line) }] : []
  return {
    order,
    account_id: account?.id,
    notes,
    debit,
    credit,
    multi_centers,
    cost_center_id: cost_center?.id,
    cost_centers: multi_centers ? line.cost_centers.map(({ pivot }) => pivot) : whole,
  }
}

/** The accounts on one side. A journal without any amounts shows its debtor accounts on the debit side. */
export const accountsOn = ({ items }: Pick<Journal, 'items'>, side: Side) => {
  const booked = items.filter(line => line[side] > 0)
  const shown = booked.length || side === 'credit' ? booked : items.filter(line => line.account?.is_debtor)
  return shown.map(line => line.account?.name ?? 'UNKNOWN')
}
