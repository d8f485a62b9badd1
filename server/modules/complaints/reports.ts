import type { complaintStatuses } from '@contract/complaints'
import { isTruthy } from '@contract/values'
import { sql } from 'drizzle-orm'
import { figures } from '../../core/report'
import { areas } from '../common/tables'
import { memberName } from '../team/member-name'
import { complaints } from './facts'

type Status = (typeof complaintStatuses)[number]
type Counted = { status: Status; total: number }

const can = 'crm_view_reports'

/** Sorted by the number of complaints, highest first. */
export const complaintStatistics = figures(
  'modules/crm/reports/complaints/statistics',
  scope => {
    const filed = complaints(scope)
    const [group, name] = isTruthy(scope.context.query.group_by_area)
      ? [
          filed.area_id,
          sql`(select ${areas.name}::text from ${areas} where ${areas.id} = ${filed.area_id}) as area_name`,
        ]
      : [filed.member_id, sql`${memberName(filed.member_id)} as member_name`]
    return scope.rows(sql<Counted & { area_name?: string; member_name?: string | null }>`
      select ${name}, ${filed.status}, count(*) as total from ${filed} group by ${group}, ${filed.status}
      order by sum(count(*)) over (partition by ${group}) desc, ${group}, ${filed.status} desc`)
  },
  { can },
)

type Figures = Counted & { total_follows: number; avg_close_days: number | null }

export const complaintsOverview = figures(
  'modules/crm/reports/complaints/overview',
  async scope => {
    const filed = complaints(scope)
    const byStatus = sql<Figures>`
      select ${filed.status}, count(*) as total, sum(${filed.follows}) as total_follows,
        round(avg(${filed.days_to_close}), 4) as avg_close_days
      from ${filed} group by 1`
    return { complaints: (await scope.keyed(byStatus, 'status')) as Partial<Record<Status, Figures>> }
  },
  { can },
)
