/*
 * Turns the trial balance answer into one row per account and adds a total row over them. A
 * figure's name is put together from a stage and a side, so the two lists, the row type and the
 * fields filled in trialRows must stay in step.
 */
import { exactSum, sumOf } from '@contract/values'
import type { trialBalance } from '@server/modules/accounting/reports'
import type { AnswerOf } from '@/components/report/use-report'
import { t } from '@/core/i18n'

export const stages = ['balance_before', 'transaction_balance', 'balance_after', 'final_balance'] as const
export const sides = ['debit', 'credit'] as const
type Figure = `${(typeof stages)[number]}_${(typeof sides)[number]}`

/** The final balance is only on one side, the one on which the account normally grows. */
export type TrialRow = { id: number; name: string; code?: string; isLeaf: boolean; is_root_total?: true } & Partial<
  Record<Figure, number>
>

export const trialRows = ({ data: { accounts, balances } }: AnswerOf<typeof trialBalance>): TrialRow[] =>
  accounts.map(({ id, name, code, is_branch, is_debtor }) => {
    // An account without an entry, or with only one of the two parts, counts as zero for what is
    // missing.
    const { startBalance: before, finalBalance: moved } = balances[id] ?? {}
    // Earlier debits of 0.1 and later ones of 0.2 give 0.3. With credits of 5, a debtor account
    // ends at -4.7 on the debit side; it does not move to credit.
    const debit = exactSum([before?.total_debit, moved?.total_debit])
    const credit = exactSum([before?.total_credit, moved?.total_credit])
    return {
      id,
      name,
      code,
      isLeaf: is_branch,
      balance_before_debit: before?.total_debit ?? 0,
      balance_before_credit: before?.total_credit ?? 0,
      transaction_balance_debit: moved?.total_debit ?? 0,
      transaction_balance_credit: moved?.total_credit ?? 0,
      balance_after_debit: debit,
      balance_after_credit: credit,
      ...(is_debtor
        ? { final_balance_debit: exactSum([debit, -credit]) }
        : { final_balance_credit: exactSum([credit, -debit]) }),
    }
  })

/**
 * Adds up all rows it is given for each of the eight figures. The total has both final balances,
 * since a side missing in a row adds nothing.
 */
export const trialTotal = (rows: TrialRow[]): TrialRow => {
  const figures = stages.flatMap(stage => sides.map(side => `${stage}_${side}` as const))
  const sums = Object.fromEntries(figures.map(figure => [figure, sumOf(rows, figure)]))
  return { id: 0, name: t('shared.total'), isLeaf: true, is_root_total: true, ...sums }
}
