import type { TicketStatus } from '@contract/help-desk'
import { sql, type SQL } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { among } from '../../core/columns'
import { figures, type ReportScope } from '../../core/report'
import { overThisMonth } from '../../core/report-scope'
import { memberName } from '../team/member-name'
import { members } from '../team/tables'
import { tickets } from './tables'
import { seenTickets } from './tickets'

const can = 'hd_view_reports'

const seen = (scope: ReportScope): SQL =>
  sql`${scope.company(tickets)} and ${seenTickets(scope.context) ?? sql`true`} and ${scope.filtered(tickets)}`

/** Always for the present month, whatever period the other figures have. */
const byDay = (scope: ReportScope, moment: PgColumn) =>
  scope.rows(sql<{ report_day: string; total: number }>`
    select to_char(${scope.period('day', moment)}, 'MM-DD') as report_day, count(*) as total
    from ${tickets} where ${seen(scope)} and ${overThisMonth(scope).during(moment)} group by 1 order by 1`)

export const ticketsOverview = figures(
  'modules/hd/members/reports/overview',
  async scope => {
    const { open, closed, archived, resolved_minutes } = await scope.row(sql<
      Record<TicketStatus | 'resolved_minutes', number>
    >`
      select count(*) filter (where status = 'open') as open, count(*) filter (where status = 'closed') as closed,
        count(*) filter (where status = 'archived') as archived,
        coalesce(round(sum(resolve_time) filter (where status = 'closed') / 60.0, 2), 0) as resolved_minutes
      from ${tickets} where ${seen(scope)} and ${scope.during(tickets.created_at)}`)
    return {
      ticketStatistics: {
        open: { total: open },
        closed: { total: closed, resolved_minutes },
        archived: { total: archived },
      },
      monthlyCreatedTickets: await byDay(scope, tickets.created_at),
      monthlyResolvedTickets: await byDay(scope, tickets.resolved_at),
    }
  },
  { can },
)

interface MemberStatistics {
  member_user_id: number | null
  member_name: string | null
  status: TicketStatus
  total: number
  /** The average time until a ticket was resolved; 0 if there is none. */
  resolved_seconds: number
}

/** Pages count members, each with all his rows. */
export const memberStatistics = figures(
  'modules/hd/members/reports/member-statistics',
  async scope => {
    const asked = sql`${tickets} left join ${members} on ${members.id} = ${tickets.member_id}
      where ${seen(scope)} and ${scope.during(tickets.created_at)}`
    const { data, ...page } = await scope.page(
      sql<{ member_user_id: number | null }>`select ${members.user_id} as member_user_id from ${asked} group by 1`,
      { sort: ['member_user_id'], ascending: true },
    )
    const shown = data.map(({ member_user_id }) => member_user_id ?? 0)
    const rows = await scope.rows(sql<MemberStatistics>`
      select ${members.user_id} as member_user_id, ${memberName(tickets.member_id)} as member_name, ${tickets.status},
        count(*) as total, coalesce(round(avg(${tickets.resolve_time}) filter (where ${tickets.status} = 'closed')), 0) as resolved_seconds
      from ${asked} and ${among(sql`coalesce(${members.user_id}, 0)`, shown)}
      group by ${members.user_id}, ${tickets.member_id}, ${tickets.status} order by 1 nulls last, ${tickets.status}`)
    return { reports: { ...page, data: rows } }
  },
  { can },
)
