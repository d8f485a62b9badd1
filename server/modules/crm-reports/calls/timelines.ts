import { sql } from 'drizzle-orm'
import { asBorder, today } from '../../../core/dates'
import { asList } from '../../../core/query'
import { orThisMonth } from '../../../core/report-scope'
import { one, only } from '../../../core/record'
import { actions, followUps, slotLength } from '../../calls'
import { memberName } from '../../team/member-name'
import { shortMember } from '../../team/members'
import { crmFigures, crmReport } from '../frame'

interface Span {
  creation_hour: number
  creation_minute: number
  /** In seconds. */
  duration: number
}

/** The actions of one day, grouped by the member's name. */
export const callDurationTimeline = crmFigures('call-duration-daily-timeline', asked => {
  const scope = asked.days.first ? asked : asked.asking({ date: today(asked.context) })
  const acted = actions(scope)
  const span = sql`jsonb_build_object('creation_hour', ${scope.numberOf('hour', acted.date)},
    'creation_minute', extract(minute from ${scope.local(acted.date)})::int, 'duration', duration)`
  return scope.map(sql<{ key: string; value: Span[] }>`
    select ${memberName(acted.member_id)} as key, jsonb_agg(${span} order by date) as value
    from ${acted} group by 1 order by 1`)
})

interface DatedAction {
  id: number
  title: string
  date: string
  ends_at: string
  member_id: number
}

export const datedActionsTimeline = crmReport(
  'dated-actions-timeline',
  asked => {
    const { context } = asked
    const scope = orThisMonth(asked).asking({}, ['crm_view_others_dated_timeline'])
    const open = followUps(scope)
    // The range of a calendar ends at midnight, when the next range begins.
    const end = asBorder(asList(context.query.date_range)[1], context, true)
    return sql<DatedAction>`
      select call_id as id, customer_name as title, date, member_id,
        date + ${slotLength}::int * interval '1 millisecond' as ends_at
      from ${open} ${end && sql`where date < ${end.toISOString()}::timestamptz`}`
  },
  {
    sort: ['date', 'id'],
    ascending: true,
    paged: false,
    fields: { representative: one('member_id', () => only(shortMember, ['id', 'name', 'user'])) },
  },
)
