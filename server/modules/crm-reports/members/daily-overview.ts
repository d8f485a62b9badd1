import { sql, type SQL } from 'drizzle-orm'
import { asDay, today } from '../../../core/dates'
import { asMonth } from '../../../core/periods'
import { asId } from '../../../core/query'
import { overDays } from '../../../core/report-scope'
import { actions } from '../../calls'
import { shortMember } from '../../team/members'
import { members } from '../../team/tables'
import { crmFigures } from '../frame'
import { measures } from '../measures'
import { overall, totals } from '../totals'

/**
 * One member's day. Everything that is not for that day is for the rest of its month, to compare it with his target.
 */
export const memberDailyOverview = crmFigures('member-daily-overview', async asked => {
  const { context } = asked
  const day = asDay(context.query.date, context) ?? today(context)
  const member_id = asId(context.query.member_id) ?? context.member!.id
  const scope = overDays(asked.asking({ member_id }), asMonth(day, context))
  const action = actions(overDays(scope, [day, day]))

  type Fact = Record<string, SQL>
  const is_today = (fact: Fact) => sql<boolean>`${fact.day} = ${day}::date`
  const is_linked = (lead: Fact) => sql<boolean>`not ${lead.is_fresh}`
  const { newClients, customerCost, forecast } = measures
  const [reportMember] = await shortMember.select(
    context,
    sql`${members.id} = ${member_id} and ${scope.member(members.id)}`,
  )

  return {
    reportMember: reportMember as typeof reportMember | undefined,
    callsDurations: await scope.rows(sql<{ creation_hour: number; creation_minute: number; duration: number }>`
      select ${scope.numberOf('hour', action.date)} as creation_hour,
        extract(minute from ${scope.local(action.date)})::int as creation_minute, ${action.duration}
      from ${action} order by ${action.date}`),
    leadStats: await scope.rows(totals(scope, { is_today, is_linked }, { total: measures.leads })),
    customerStats: await scope.rows(
      totals(
        scope,
        { is_today, has_calls: 'is_contacted', referral: 'referral' },
        { total: newClients, total_cost: customerCost },
      ),
    ),
    crmActionStats: await scope.rows(
      totals(scope, { is_today, action_type: 'action_type', result: 'result' }, { total: measures.actions }),
    ),
    sales: await scope.rows(totals(scope, { is_today }, { total_sales: measures.sales })),
    payments: await scope.rows(totals(scope, { is_today }, { total_collection: measures.collection })),
    target: await overall(scope, { call_sales_goal: measures.salesGoal }),
    crmActionForecast: await overall(scope, { forecasted_sales: forecast }),
  }
})
