import { studentStages } from '@contract/customers'
import { attendanceTimes } from '@contract/education'
import { modelClass } from '@contract/models'
import { exactSum, sumOf } from '@contract/values'
import { and, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { Context } from '../../core/context'
import { now } from '../../core/dates'
import { asIds } from '../../core/query'
import { one, type Field } from '../../core/record'
import { figures, report, type ReportScope } from '../../core/report'
import { plainOf } from '../../core/search'
import { customers } from '../customers/tables'
import { allPaidOn, allPaidOutOn } from '../payments'
import { payments } from '../payments/tables'
import { shortMember } from '../team/members'
import { staffPath } from './access'
import { groupsOfStudents } from './customers'
import { shortSession, shortStudent } from './record'
import {
  attendances,
  groups,
  groupStudents,
  inquiries,
  lecturers,
  materials,
  sessions,
  studentPayments,
  type AttendanceRow,
} from './tables'

const path = `${staffPath}/reports`

/** Groups that one of these members has entered or teaches. */
const groupsWith = (members: number[]) => sql`(
  select id from ${groups} where member_id in ${members}
  union select group_id from ${sessions} join ${lecturers} on ${lecturers.id} = lecturer_id
    where ${lecturers.member_id} in ${members})`

/**
 * With the right to others' reports, all groups count; otherwise only the caller's. If the report is for a member, only
 * his groups count.
 */
const reported = ({ can, member, query }: Context, group: SQLWrapper) => {
  const asked = asIds(query.member_id)
  return (
    and(
      can('lms_view_others_reports') ? undefined : sql`${group} in ${groupsWith([member!.id])}`,
      asked.length ? sql`${group} in ${groupsWith(asked)}` : undefined,
    ) ?? sql`true`
  )
}

const seesAll = ({ can, query }: Context) => can('lms_view_others_reports') && !asIds(query.member_id).length

/** Customers who are in a group, or who have left the stage in which every customer begins. */
const students = (scope: ReportScope) => {
  const inGroup = sql`${customers.id} in (
    select customer_id from ${groupStudents} where ${reported(scope.context, groupStudents.group_id)})`
  const hasMovedOn = sql`${customers.lms}->>'stage' <> 'pending'`
  return sql`(${seesAll(scope.context) ? sql`${inGroup} or ${hasMovedOn}` : inGroup}) and ${scope.company(customers)}
    and ${scope.filtered(customers)}`
}

type Sum = { amount: number }

export const dashboard = figures(
  `${path}/dashboard`,
  async scope => {
    const { context } = scope
    const present = sql`${now(context).toISOString()}::timestamptz`
    // Without a period, only those count that are running now.
    const running = scope.days.first
      ? sql`${scope.until(groups.starts_at)} and not ${scope.before(groups.ends_at)}`
      : sql`${groups.starts_at} <= ${present} and ${groups.ends_at} >= ${present}`
    const active = await scope.row(sql<Record<'groups' | 'students', number>>`
      select count(distinct ${groups.id}) as groups, count(distinct customer_id) as students
      from ${groups} left join ${groupStudents} on group_id = ${groups.id}
      where ${running} and ${reported(scope.context, groups.id)}`)

    // Everybody sees the same count. From a limited one, somebody could find out who has raised an anonymous inquiry.
    const raised = await scope.row(sql<Record<'open' | 'closed', number>>`
      select count(*) filter (where closed_at is null) as open, count(closed_at) as closed
      from ${inquiries} where ${scope.during(inquiries.created_at)}`)

    const published = await scope.row(sql<Record<'passed' | 'upcoming', number>>`
      select count(*) filter (where ${materials.starts_at} <= ${present}) as passed,
        count(*) filter (where ${materials.starts_at} > ${present}) as upcoming
      from ${materials} join ${sessions} on ${sessions.id} = session_id
      where published and ${scope.during(materials.starts_at)} and ${reported(scope.context, sessions.group_id)}`)

    const owed = await scope.keyed(
      sql<{ type: string; amount: number; paid: number }>`
        select type, sum(amount) as amount, coalesce(sum(paid), 0) as paid
        from ${studentPayments} left join ${allPaidOn(modelClass.lmsStudentPayment)} parts on payable_id = ${studentPayments.id}
        where ${scope.during(studentPayments.created_at)} and ${reported(scope.context, studentPayments.group_id)} group by 1`,
      'type',
    )
    const partsOf = (type: string): Record<'completed' | 'pending', Sum> => {
      const { amount = 0, paid = 0 } = owed[type] ?? {}
      return { completed: { amount: paid }, pending: { amount: exactSum([amount, -paid]) } }
    }

    return {
      activeGroups: active.groups,
      activeStudents: active.students,
      inquiriesCounts: { open: { total: raised.open }, closed: { total: raised.closed } },
      sessionArticlesTotal: { passed: { total: published.passed }, upcoming: { total: published.upcoming } },
      studentTotalPayments: sumOf(Object.values(owed), 'amount'),
      studentCashPayments: partsOf('cash'),
      studentCompletedInstallmentPayments: partsOf('installment'),
      studentStages: await scope.rows(sql<{ stage: string | null; total: number }>`
        select ${customers.lms}->>'stage' as stage, count(*) as total from ${customers}
        where ${students(scope)} group by 1 order by array_position(${sql.param(studentStages)}::text[], ${customers.lms}->>'stage')`),
    }
  },
  { can: 'lms_view_reports' },
)

const byCrm = { can: 'crm_view_reports' } as const

interface StudentRow {
  id: number
  company_name: string
  user_id: number | null
  lms: { stage: string }
  created_at: string
}

export const studentsReport = report(
  `${path}/students`,
  scope => {
    const inGroups = (where: SQL | undefined) => sql`${customers.id} in (
      select customer_id from ${groupStudents} join ${groups} on ${groups.id} = group_id
      where ${where} and ${reported(scope.context, groups.id)})`
    const { group_id, course_item_id, stage } = scope.context.query
    const [chosenGroups, courses] = [asIds(group_id), asIds(course_item_id)]
    return sql<StudentRow>`
      select ${customers.id}, company_name, user_id, lms, ${customers.created_at} from ${customers}
      where ${students(scope)}
        and ${chosenGroups.length ? inGroups(sql`${groups.id} in ${chosenGroups}`) : sql`true`}
        and ${courses.length ? inGroups(sql`course_item_id in ${courses}`) : sql`true`}
        and ${stage ? sql`lms->>'stage' = ${String(stage)}` : sql`true`}`
  },
  {
    ...byCrm,
    sort: ['created_at', 'id'],
    ungrouped: true,
    filled: true,
    fields: {
      user: (async (context, rows) =>
        (await one('id', () => shortStudent)(context, rows)).map(student => student?.user ?? null)) as Field<{
        name: string
      } | null>,
      lms_groups: (context: Context, rows: { id: number }[]) =>
        groupsOfStudents(context, rows, reported(context, groups.id)),
    },
  },
)

type Attended = { checkin_at: string; checkout_at: string | null }

const timeOf =
  (name: keyof ReturnType<typeof attendanceTimes>): Field<number> =>
  (_context, rows: Attended[], records: { session: { starts_at: Date; ends_at: Date } }[]) =>
    rows.map(({ checkin_at, checkout_at }, index) => {
      const attended = { checkin_at: new Date(checkin_at), checkout_at: checkout_at ? new Date(checkout_at) : null }
      return attendanceTimes(attended, records[index].session)[name]
    })

export const attendanceReport = report(
  `${path}/students-attendance`,
  scope => {
    const { group_id } = scope.context.query
    const inGroup = asIds(group_id)
    return sql<Pick<AttendanceRow, 'id' | 'customer_id' | 'session_id'> & Attended>`
      select ${attendances.id}, ${attendances.customer_id}, ${attendances.session_id}, checkin_at, checkout_at
      from ${attendances} ${
        inGroup.length || !seesAll(scope.context) ? sql`join ${sessions} on ${sessions.id} = session_id` : sql``
      }
      where ${scope.company(attendances)} and ${scope.during(attendances.checkin_at)}
        and ${scope.chosen(attendances.customer_id)} and ${scope.chosen(attendances.session_id)}
        and ${inGroup.length ? sql`${sessions.group_id} in ${inGroup}` : sql`true`}
        and ${reported(scope.context, sessions.group_id)}`
  },
  {
    ...byCrm,
    sort: ['checkin_at', 'id'],
    ungrouped: true,
    filled: true,
    fields: {
      customer: one('customer_id', () => shortStudent),
      session: one('session_id', () => shortSession),
      in_seconds: timeOf('in_seconds'),
      checkin_delay_minutes: timeOf('checkin_delay_minutes'),
      checkout_early_minutes: timeOf('checkout_early_minutes'),
      checkout_delay_minutes: timeOf('checkout_delay_minutes'),
    },
  },
)

interface Taught {
  sessions_total: number
  total_hours: number
  paid_hours: number
  total_payment_amount: number
  payment_paid_amount: number
}

/**
 * Sessions of the period that have begun and have a lecturer, with the paid amounts. Payments in advance count once the
 * session has begun.
 */
const taught = (scope: ReportScope) => sql`
  (select lecturer_id, group_id, fee, coalesce(paid, 0) as paid, extract(epoch from ends_at - starts_at) / 3600 as hours
  from ${sessions} left join ${allPaidOutOn(modelClass.lmsSession)} out on payable_id = ${sessions.id}
  where ${scope.company(sessions)} and lecturer_id is not null and ${scope.during(sessions.starts_at)}
    and ${sessions.starts_at} <= ${now(scope.context).toISOString()}::timestamptz
    and ${reported(scope.context, sessions.group_id)}) taught`

const sums = sql`count(*) as sessions_total, coalesce(round(sum(hours), 2), 0) as total_hours,
  coalesce(round(sum(hours) filter (where paid >= fee), 2), 0) as paid_hours,
  coalesce(sum(fee), 0) as total_payment_amount, coalesce(sum(paid), 0) as payment_paid_amount`

export const lecturerStatistics = figures(
  `${path}/lecturer-statistics`,
  async scope => {
    const own = seesAll(scope.context)
      ? sql`true`
      : sql`${lecturers.id} in (select lecturer_id from ${sessions} where ${reported(scope.context, sessions.group_id)})`
    const page = await scope.page(
      sql<{ id: number; name: string; member_id: number | null }>`
        select id, name, member_id from ${lecturers} where ${own}`,
      { sort: ['name', 'id'], ascending: true },
    )
    const logins = await one('member_id', () => shortMember)(scope.context, page.data)
    const shown = page.data.map(({ id }) => id)
    const statistics = shown.length
      ? await scope.grouped(
          sql<Taught & { lecturer_id: number; group_name: string }>`
            select lecturer_id, ${groups.name} as group_name, figures.* from (
              select lecturer_id as lecturer, group_id, ${sums} from ${taught(scope)}
              where lecturer_id in ${shown} group by 1, 2
            ) figures join ${groups} on ${groups.id} = group_id cross join lateral (select lecturer as lecturer_id) named
            order by ${plainOf(groups.name)}, group_id`,
          'lecturer_id',
        )
      : {}
    return {
      lecturers: { ...page, data: page.data.map((row, index) => ({ ...row, user: logins[index]?.user ?? null })) },
      statistics,
      totals: await scope.row(sql<Taught>`select ${sums} from ${taught(scope)}`),
    }
  },
  byCrm,
)

export const lecturerPayments = report(
  `${path}/lecturer-payments`,
  scope => sql<{ id: number; amount: number; updated_at: string; payable_id: number }>`
    select ${payments.id}, amount, ${payments.updated_at}, payable_id
    from ${payments} ${seesAll(scope.context) ? sql`` : sql`join ${sessions} on ${sessions.id} = payable_id`}
    where payable_type = ${modelClass.lmsSession} and ${scope.company(payments)}
      and ${scope.during(payments.updated_at)} and ${reported(scope.context, sessions.group_id)}`,
  {
    ...byCrm,
    sort: ['updated_at', 'id'],
    ungrouped: true,
    filled: true,
    fields: { payable: one('payable_id', () => shortSession) },
  },
)
