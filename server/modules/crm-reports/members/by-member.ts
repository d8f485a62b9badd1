import { sql, type SQL } from 'drizzle-orm'
import { one } from '../../../core/record'
import type { ReportScope } from '../../../core/report-scope'
import { memberName } from '../../team/member-name'
import { shortMember } from '../../team/members'
import type { Measure } from '../measures'
import { totals } from '../totals'

/** For `totals`: the name beside a group's `member_id`. */
export const withMemberName = (group: { member_id: SQL }) => ({ member_name: memberName(group.member_id) })

/** For the `fields` of rows that are members: the name with the picture. */
export const memberUser = {
  user: async (...given: Parameters<ReturnType<typeof one>>) =>
    (await one('id', () => shortMember)(...given)).map(member => member?.user ?? null),
}

/** The members who have any of these measures, with them. */
export const membersWith = <Measures extends Record<string, Measure>>(scope: ReportScope, measures: Measures) =>
  totals(scope, { id: 'member_id' }, measures, ({ id }) => ({ name: memberName(id) }))

export const byName = { sort: ['name', 'id'], ascending: true } as const

/** A report that gives each member a band of rows is paged by its members: few at a time, since bands are long. */
export const inBands = { ...byName, rows: 'members', few: true, perPage: 5, fields: memberUser } as const

const isAnyOf = (ids: (number | null)[]) =>
  sql`member_id in ${ids} ${ids.includes(null) ? sql`or member_id is null` : undefined}`

/** Of a query's rows those that belong to the members of the page. */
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
