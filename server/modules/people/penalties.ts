/*
 * Serves the penalties of employees, listed from the newest date down. Amounts are rounded to the
 * base currency in `complete`, and `check` refuses negative ones. Since a penalty touches what
 * somebody earns, `aboutCaller` tells the resource which records concern the caller himself.
 */
import { roundMoney } from '@contract/money'
import { desc } from 'drizzle-orm'
import { one, record, type RecordFrom, type RecordOf } from '../../core/record'
import { during, enteredBy, resource } from '../../core/resource'
import { baseCurrency } from '../common/exchange-rates'
import { shortMember } from '../team/members'
import { shortEmployee } from './employees'
import { hrPath, shortPenaltyType } from './organization'
import { aboutCaller } from './own'
import { employeePenalties } from './tables'

export const penaltyRecord = record(employeePenalties, {
  employee: one('employee_id', () => shortEmployee),
  creator: one('creator_id', () => shortMember),
  penalty_type: one('penalty_type_id', () => shortPenaltyType),
})

export type PenaltyOfRecord = RecordOf<typeof employeePenalties, typeof penaltyRecord.fields>
export type HrEmployeePenalty = RecordFrom<typeof penaltyRecord>

const right = 'hr_view_salary_penalties'

/**
 * The id decides between penalties of the same date, so that their order in the list stays fixed.
 */
export default resource(`${hrPath}/employee-penalties`, penaltyRecord, {
  fields: ['date', 'employee_id', 'penalty_type_id', 'amount'],
  filters: ['employee_id'],
  where: { date_range: (range, context) => during(employeePenalties.date, range, context) },
  order: [desc(employeePenalties.date), desc(employeePenalties.id)],
  rights: { view: right, create: right, update: right, delete: right },
  earnings: aboutCaller(employeePenalties.employee_id),
  async complete(context, values, before) {
    enteredBy('creator_id')(context, values, before)
    // An amount that was not sent stays undefined, so an update of other fields does not touch it.
    if (values.amount !== undefined) values.amount = roundMoney(values.amount, await baseCurrency(context))
  },
  // A missing amount counts as 0 and passes, as does 0 itself; -5 is refused.
  check: (_context, { amount = 0 }) => (amount < 0 ? { amount: 'wrong' } : undefined),
})
