import { and, eq, getTableColumns, inArray, isNull, sql, type SQL } from 'drizzle-orm'
import type { PgColumn, PgTable } from 'drizzle-orm/pg-core'
import { keysToSeeAll } from '../../core/access'
import { tables } from '../../core/columns'
import type { Caller, Context } from '../../core/context'
import { asIds } from '../../core/query'
import { filterables } from '../common/tables'
import { memberFilters, members, type TeamView } from './tables'

/** Members who work for the company and can log in. Approvals and tasks wait only for these. */
export const activeMembers = and(eq(members.activated, true), isNull(members.deleted_at))

/**
 * The member himself and all members of teams below his own. The HR app has a separate structure of teams, which is
 * used only there.
 */
export const led = (member: number, view: TeamView = 'default') => sql`(
  with recursive own as (
    select team_id as id from team_members join teams on teams.id = team_id where member_id = ${member} and view = ${view}
  ), below as (
    select teams.id from teams join own on teams.parent_id = own.id
    union
    select teams.id from teams join below on teams.parent_id = below.id
  )
  select member_id from team_members join below on below.id = team_id
  union select ${member}::int)`

/** The teams above those of a member, and how many levels above him they are. */
export const teamsAbove = (member: number, view: TeamView) => sql`(
  with recursive above as (
    select teams.id, teams.parent_id, 0 as height from team_members join teams on teams.id = team_id
    where member_id = ${member} and view = ${view}
    union
    select teams.id, teams.parent_id, height + 1 from teams join above on teams.id = above.parent_id where height < 100
  )
  select id, parent_id, height from above where height > 0)`

const ofTeams = (teams: number[]) => sql`(
  with recursive chosen as (
    select id from teams where id in ${teams}
    union
    select teams.id from teams join chosen on teams.parent_id = chosen.id
  )
  select member_id from team_members join chosen on chosen.id = team_id)`

/**
 * The records of members whom the caller leads. With one of the `keys`, everybody's records. Pass the rights of
 * `keysToSeeAll` only for reading, never for changing.
 */
export const byLedMembers = ({ member, can }: Caller, column: PgColumn | SQL, keys: string[] = []): SQL | undefined => {
  if (!member) return sql`false`
  return member.is_owner || can(...keys) ? undefined : sql`${column} in ${led(member.id)}`
}

/** Whether the caller may read everybody's records in any app. */
export const seesEveryone = ({ member, can }: Caller) => !!member && can(...keysToSeeAll())

/** What a list leaves when its caller picks members or teams. This is a filter: it gives nobody the right to see anything. */
export const byChosenMembers = ({ member, query }: Context, column: PgColumn | SQL): SQL | undefined => {
  if (!member) return sql`false`
  if (query.records_access_type === 'my_records') return sql`${column} = ${member.id}`
  const chosen = asIds(query.member_ids ?? query.member_id)
  const teams = asIds(query.team_id ?? query.team_ids)
  return and(
    chosen.length ? inArray(column as PgColumn, chosen) : undefined,
    teams.length ? sql`${column} in ${ofTeams(teams)}` : undefined,
  )
}

/** What lists and reports of members' records show: those that the caller may see, and of these the ones that he has asked for. */
export const byAskedMembers = (context: Context, column: PgColumn | SQL, keys?: string[]) =>
  context.query.records_access_type === 'my_records'
    ? byChosenMembers(context, column)
    : and(byLedMembers(context, column, keys), byChosenMembers(context, column))

/**
 * Whether a list is to show only what his team does, and not what its caller reads besides, such as the history of his
 * customers. A list of one customer has both, a list of some members never.
 */
export const asksForTeam = ({ query }: Context) => {
  const isOfMembers =
    query.records_access_type === 'my_records' ||
    [query.member_id, query.member_ids, query.team_id, query.team_ids].some(ids => asIds(ids).length)
  const isOfCustomer = Boolean(query.customer || query.customer_id || query.customer_name)
  return isOfMembers || Boolean(query.records_access_type && !isOfCustomer)
}

/** A member with data filters sees records that are linked to one of his filters, and records without any filter. */
export const withinFilters = ({ member, api_client }: Caller, table: PgTable) => {
  const model = tables.get(table)?.model
  if (!model || !member || member.is_owner || api_client) return undefined
  const own = sql`(select filter_id from ${memberFilters} where member_id = ${member.id})`
  return sql`${getTableColumns(table).id} not in (
    select filterable_id from ${filterables} where filterable_type = ${model} and exists ${own}
    group by filterable_id having not bool_or(filter_id in ${own}))`
}
