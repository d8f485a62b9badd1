/*
 * Builds three reports on real estate units: counts by kind and standing, units per project, and
 * what each member offered in calls. The first two read from standingUnits, which supplies the
 * computed column standing, and both narrow it with the same conditions on company, member,
 * filters and dates. The fragments isGone and states name that column without a table, so they
 * work only in queries over standingUnits. The third starts from calls instead and joins normal
 * items and units into one list.
 */
import { unitChoices, type Availability, type UnitType } from '@contract/real-estates'
import { and, sql, type SQL } from 'drizzle-orm'
import { keysToSeeAll } from '../../core/access'
import { among } from '../../core/columns'
import { figures, report, type ReportScope } from '../../core/report'
import { equals } from '../../core/resource'
import { actions, actionSaleItems, byPlaceInOrder } from '../calls'
import { calls, callTags, callUnits } from '../calls/tables'
import { askedTags } from '../customers'
import { items } from '../items/tables'
import { standingUnits } from '../real-estates'
import { realEstateItems as units, realEstateProjects as projects } from '../real-estates/tables'
import { memberName } from '../team/member-name'

const at = 'modules/real-estates/reports'
const can = 'real_estates_view_reports'

/** Only units that were talked about in a call which passes the filters of the report. */
const talkedAbout = (scope: ReportScope) => {
  const tags = askedTags(scope)
  // Without either filter this is undefined, and so is the result of the function. Units that no
  // call has mentioned then stay in the report.
  const asked = and(
    byPlaceInOrder(scope.context.query.master_call_only),
    tags && sql`${calls.id} in (select ${callTags.call_id} from ${callTags} where ${callTags.tag_id} in ${tags})`,
  )
  return (
    asked &&
    sql`${units.id} in (select ${callUnits.unit_id} from ${callUnits}
      join ${calls} on ${calls.id} = ${callUnits.call_id} where ${asked})`
  )
}

/**
 * The units of members whose records the caller may see. Each record counts once, however many of the unit are left.
 */
const seen = (scope: ReportScope) =>
  and(
    scope.company(units),
    scope.member(units.creator_id),
    scope.filtered(units),
    scope.during(units.created_at),
    equals(units.project_id, scope.context.query.project_id),
  )!

interface Statistics {
  unit_type: UnitType
  is_commercial: number
  is_administrative: number
  is_residential: number
  is_general_purpose: number
  is_rent: boolean
  availability_status: Extract<Availability, 'available' | 'not_available'>
  total: number
}

/**
 * A plain = would give null for a unit without a purpose. This comparison gives false, so the
 * column is 0.
 */
const purposes = unitChoices.purpose.values.map(
  purpose => sql`(purpose is not distinct from ${purpose})::int as ${sql.identifier(`is_${purpose}`)}`,
)

const isGone = sql`standing in ('not_available', 'delivered')`

export const itemStatistics = report(
  `${at}/item-statistics`,
  scope => {
    const { query } = scope.context
    // These conditions go into standingUnits, before the grouping, because the grouped rows no
    // longer have the columns they test.
    const asked = and(
      seen(scope),
      equals(units.parent_type, query.parent_type),
      equals(units.type, query.type),
      equals(units.purpose, query.purpose),
      talkedAbout(scope),
    )!
    // Purpose is grouped inside but shown only through its flags, so each row has at most one flag
    // set to 1.
    return sql<Statistics>`select unit_type, ${sql.join(purposes, sql`, `)}, is_rent, availability_status, total from (
      select type as unit_type, purpose, is_rent,
        case when ${isGone} then 'not_available' else 'available' end as availability_status, count(*) as total
      from ${standingUnits(scope.context, asked)} group by 1, 2, 3, 4) counted`
  },
  { can, paged: false, sort: ['unit_type', 'is_rent', 'availability_status'], ascending: true },
)

interface ProjectUnit {
  project_id: number
  project_code: string | null
  project_name: string
  area_name: string | null
  unit_type: UnitType
  availability: 'available' | 'booked' | 'sold'
}

/**
 * Here booked is a state of its own, while itemStatistics counts a booked unit as available. The
 * outer brackets let the expression be compared as a whole in the filter below.
 */
const states = sql`(case when ${isGone} then 'sold' when standing = 'booked' then 'booked' else 'available' end)`

interface StatsProject {
  id: number
  code: string | null
  name: string | null
  area_name: string | null
}

/** Pages count projects, each with all its requested units. */
export const itemProjectStats = figures(
  `${at}/item-project-stats`,
  async scope => {
    const { project_id, area_name, availability } = scope.context.query
    const ofArea = equals(units.area_name, area_name)
    // Compares with the three names that states yields, not with the raw standing.
    const state = availability && availability !== 'all' ? sql`${states} = ${String(availability)}` : sql`true`
    const asked = (more?: SQL) => standingUnits(scope.context, and(seen(scope), ofArea, more)!)

    const { member_id, date_range } = scope.context.query
    // A bare true is a single chunk, so more than one means that availability was asked for.
    // Without any of these filters, projects without units stay in the list; with one, only
    // projects with a matching unit do.
    const narrows = [area_name, member_id, date_range].some(given => given?.length) || state.queryChunks.length > 1
    const { data, ...page } = await scope.page(
      sql<StatsProject>`select id, code, name, area_name from ${projects} where ${and(
        scope.filtered(projects),
        equals(projects.id, project_id),
        narrows ? sql`${projects.id} in (select project_id from ${asked()} where ${state})` : undefined,
      )}`,
      { sort: ['id'] },
    )
    const shown = data.map(({ id }) => id)
    // Reads units for the projects on this page only. A unit without an area of its own shows that
    // of its project.
    const records = await scope.rows(sql<ProjectUnit>`
      select project_id, ${projects.code} as project_code, ${projects.name} as project_name,
        coalesce(standing_units.area_name, ${projects.area_name}) as area_name, type as unit_type, ${states} as availability
      from ${asked(among(units.project_id, shown))} join ${projects} on ${projects.id} = project_id where ${state}
      order by project_id, standing_units.id`)
    return { projects: { ...page, data }, records }
  },
  { can },
)

interface Offered {
  member_name: string
  item_code: string
  total_items: number
  total_calls: number
  total_visits: number
}

/** For each member, the items that were offered in his calls, and the units that were talked about. */
export const memberCallItemStats = report(
  `${at}/member-call-item-stats`,
  given => {
    // Somebody with the right to everybody's CRM reports sees everybody here too.
    const scope = given.asking({}, keysToSeeAll('crm'))
    const [offered, made] = [actionSaleItems(scope), actions(scope)]
    // Calls are counted by distinct id, because one call can have several lines for the same item.
    // Visits are left out of total_calls.
    const counts = (visits: SQL, call: SQL) => sql`
      count(distinct ${call}) filter (where not ${visits}) as total_calls, count(distinct ${call}) filter (where ${visits}) as total_visits`
    // Grouping by the item's id as well keeps two items with the same code in separate rows.
    const ofItems = sql`select ${offered.member_id} as member_id, coalesce(${items.code}, ${offered.item_name}) as item_code,
        sum(${offered.quantity}) as total_items, ${counts(offered.is_visit, offered.call_id)}
      from ${offered} join ${items} on ${items.id} = ${offered.item_id} group by 1, ${items.id}, 2`
    // A unit has no quantity in a call, so each mention counts as 1. A unit without a code shows
    // as # and its id.
    const ofUnits = sql`select ${made.member_id} as member_id, coalesce(${units.code}, '#' || ${units.id}) as item_code,
        count(*) as total_items, ${counts(made.is_visit, made.call_id)}
      from ${made} join ${callUnits} on ${callUnits.call_id} = ${made.call_id}
      join ${units} on ${units.id} = ${callUnits.unit_id} group by 1, ${units.id}, 2`
    // The filter item_id means a normal item, so units are left out then. The two halves are
    // joined by position and must keep their columns in the same order.
    const all = scope.context.query.item_id ? ofItems : sql`${ofItems} union all ${ofUnits}`
    return sql<Offered>`select ${memberName(sql`member_id`)} as member_name, item_code, total_items, total_calls, total_visits
      from (${all}) offered`
  },
  { can: 'crm_view_reports', sort: ['total_items', 'member_name', 'item_code'] },
)
