import { sql, type SQL } from 'drizzle-orm'
import { one } from '../../../core/record'
import type { ReportScope } from '../../../core/report-scope'
import { memberName } from '../../team/member-name'
import { shortMember } from '../../team/members'
import type { Measure } from '../measures'
import { totals } from '../totals'

/** For `totals`: adds the member's name to groups by `member_id`. */
export const withMemberName = (group: { member_id: SQL }) => ({ member_name: memberName(group.member_id) })

/** For the `fields` of rows that are members: name and picture. */
export const memberUser = {
  user: async (...given: Parameters<ReturnType<typeof one>>) =>
    (await one('id', () => shortMember)(...given)).map(member => member?.user ?? null),
}

/** The members for whom one of these measures is not zero, with the measures. */
export const membersWith = <Measures extends Record<string, Measure>>(scope: ReportScope, measures: Measures) =>
  totals(scope, { id: 'member_id' }, measures, ({ id }) => ({ name: memberName(id) }))

export const byName = { sort: ['name', 'id'], ascending: true } as const

/**
 * For reports with several rows for each member. Their pages count members, and only a few, because each has many rows.
 */
export const inBands = { ...byName, rows: 'members', few: true, perPage: 5, fields: memberUser } as const

const isAnyOf = (ids: (number | null)[]) =>
  sql`member_id in ${ids} ${ids.includes(null) ? sql`or member_id is null` : undefined}`

/** The rows of a query that belong to the members on the page. */
export const rowsOfMembers = <Row>(
  scope: ReportScope,
  query: SQL<Row>,
  members: { id: number | null }[],
  order: SQL,
) =>
  members.length
    ? scope.rows(sql<Row>`
        select * from (${query}) entries where ${isAnyOf(members.map(({ id }) => id))}
        order by ${order}`)
    : Promise.resolve([])
