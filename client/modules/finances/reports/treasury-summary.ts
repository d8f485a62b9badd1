import { exactSum } from '@contract/values'
import type { treasuryStatement } from '@server/modules/finances/reports'
import type { AnswerOf } from '@/components/report/use-report'

/** With no balance before the period, the treasury has opened in it: what it began with is then no debit. */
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
