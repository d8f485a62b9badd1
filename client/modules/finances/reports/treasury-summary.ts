import { exactSum } from '@contract/values'
import type { treasuryStatement } from '@server/modules/finances/reports'
import type { AnswerOf } from '@/components/report/use-report'

/**
 * If there is no balance before the period, the treasury was opened within it. Then the opening balance must not count
 * as a debit.
 */
export const treasurySummary = ({
  finalStartBalance,
  finalBalanceStatement,
  treasury,
}: AnswerOf<typeof treasuryStatement>) => {
  const { total_debit, total_credit: credit } = finalBalanceStatement
  const opened = finalStartBalance === null ? treasury.opening_balance : 0
  const opening = exactSum([finalStartBalance, opened])
  const debit = exactSum([total_debit, -opened])
  return { opening, debit, credit, final: exactSum([opening, debit, -credit]) }
}
