/*
 * Compares planned visits with those carried out, by customer, by member and by area. Each query
 * takes its scope through `orThisMonth`, so the rows of a report and the `comparisons` beside them
 * cover the same period. The status report reads the planned slots themselves, while the others
 * count them through `totals`. Where done and open visits are told apart, they come as separate
 * rows with their own counts.
 */
import { groupsOf } from '@contract/groups'
import { sql } from 'drizzle-orm'
import { paging } from '../../../core/answers'
import type { LocalText } from '../../../core/columns'
import type { Context } from '../../../core/context'
import { one } from '../../../core/record'
import { orThisMonth, type ReportScope } from '../../../core/report-scope'
import { plainOf } from '../../../core/search'
import { areas } from '../../common/tables'
import { customerContacts, customerKinds, customers, type ContactPhone } from '../../customers/tables'
import { plannedVisits } from '../../plans'
import { memberName } from '../../team/member-name'
import { shortMember } from '../../team/members'
import { crmFigures, crmReport } from '../frame'
import { namesOf } from '../lookups'
import { measures } from '../measures'
import { totals } from '../totals'

interface PlannedCustomer {
  id: number
  company_name: string
  class: string | null
  area: { name: LocalText } | null
}

interface PlannedVisit {
  id: number
  day: number
  planned_on: string
  customer_id: number
  call_id: number | null
  plan_member: { id: number; name: string }
}

/** A page contains this number of customers, with their whole month. */
const customersInPage = 50

/**
 * Works in two steps: it takes a page of customers, then reads the planned visits of just those.
 * Pages are cut by customer, so the visits of one customer are not spread over two pages.
 */
export const plannedVisitStatus = crmFigures('planned-visit-status', async asked => {
  const scope = orThisMonth(asked)
  const planned = plannedVisits(scope)
  // Choosing customers with `in` gives each one once, however many visits are planned. A join
  // would repeat them and upset the pages.
  const visited = sql<PlannedCustomer>`
    select ${customers.id}, ${customers.company_name}, ${customers.class},
      (select jsonb_build_object('name', ${areas.name}) from ${areas} where ${areas.id} = ${customers.area_id}) as area
    from ${customers} where ${customers.id} in (select customer_id from ${planned})`
  const order = { sort: ['company_name', 'id'], ascending: true } as const
  const { data, ...pagination } = await scope.page(visited, order, paging(scope.context, customersInPage))
  // `sql.param` binds the ids as one array instead of a list of separate values. An empty page
  // then still makes a valid query, which finds nothing.
  const visits = await scope.rows(sql<PlannedVisit>`
    select slot_id as id, extract(day from date)::int as day, date as planned_on, customer_id, call_id,
      jsonb_build_object('id', member_id, 'name', ${memberName(planned.member_id)}) as plan_member
    from ${planned} where customer_id = any(${sql.param(data.map(({ id }) => id))}::int[])
    order by date, starts_at, customer_name, slot_id`)
  // The key is the day of the month, so a visit on 2024-06-03 is found under 3, while `planned_on`
  // keeps the full date. Visits refer to their customer by `customer_id`, the key of the second
  // object.
  return {
    plannedVisits: Object.fromEntries(groupsOf(visits, ({ day }) => day)),
    customers: Object.fromEntries(data.map(customer => [customer.id, customer])),
    pagination,
  }
})

interface Comparison {
  member_id: number
  customer_id: number
  is_visited: number
  total_visits: number
  standard_visits: number
  customer_name: string
  customer_kind_name: LocalText | null
  customer_sub_kind_name: LocalText | null
  brick_name: string | null
  address: string | null
  location: string | null
  customer_class: string | null
  customer_adoption_class: string | null
  customer_phone: ContactPhone | null
  customer_email: string | null
}

/**
 * Counts first and joins afterwards, so the joined tables cannot inflate the counts. A customer
 * with two visits done and one open gets two rows, with totals 2 and 1. The lateral join takes a
 * single contact, the primary one before others and then the lowest id. Being a left join, it
 * keeps customers who have no contact.
 */
const comparisonsOf = (scope: ReportScope, members: number[]) => sql<Comparison>`
  select counted.*, ${customers.company_name} as customer_name, kind.name as customer_kind_name,
    sub_kind.name as customer_sub_kind_name, ${customers.brick_name}, ${customers.address}, ${customers.location},
    ${customers.class} as customer_class, ${customers.adoption_class} as customer_adoption_class,
    contact.contact_phone as customer_phone, contact.email as customer_email
  from (
    select member_id, customer_id, visited as is_visited, visit_standard as standard_visits, count(*) as total_visits
    from ${plannedVisits(scope)} where member_id = any(${sql.param(members)}::int[]) group by 1, 2, 3, 4
  ) counted
    join ${customers} on ${customers.id} = counted.customer_id
    left join ${customerKinds} kind on kind.id = ${customers.kind_id}
    left join ${customerKinds} sub_kind on sub_kind.id = ${customers.sub_kind_id}
    left join lateral (
      select contact_phone, email from ${customerContacts} where customer_id = counted.customer_id
      order by is_primary desc, id limit 1
    ) contact on true
  order by ${plainOf(customers.company_name)}, counted.customer_id, is_visited`

/**
 * Treats a row's own id as the reference to look up. A row whose member is not found gets
 * undefined instead of failing.
 */
const user = async (context: Context, members: { id: number }[]) =>
  (await one('id', () => shortMember)(context, members)).map(member => member?.user)

export const plannedVisitsComparison = crmReport(
  'member-planned-visits-comparison',
  scope =>
    totals(orThisMonth(scope), { id: 'member_id' }, { planned: measures.planned }, ({ id }) => ({
      name: memberName(id),
    })),
  {
    sort: ['name', 'id'],
    ascending: true,
    rows: 'members',
    fields: { user },
    extra: async (scope, members) => {
      // The assertion only quiets the compiler. Visits without a member form a group with a null
      // id, which matches nothing in `= any`, so that group brings no comparisons.
      const ids = members.map(({ id }) => id!)
      return { comparisons: await scope.rows(comparisonsOf(orThisMonth(scope), ids)) }
    },
  },
)

/**
 * Groups by name, so customers who share a name are counted together. Four planned visits with
 * three done give two rows, with totals 3 and 1. The function form of `is_completed` gives the
 * column the type number; the plain name `visited` would be typed as text.
 */
export const plannedVisitCoverage = crmReport(
  'planned-visit-coverage',
  scope =>
    totals(
      orThisMonth(scope),
      { customer_name: 'customer_name', is_completed: slot => sql<number>`${slot.visited}` },
      { total_visits: measures.planned },
    ),
  { sort: ['customer_name', 'is_completed'], ascending: true, paged: false },
)

export const areaVisitsCoverage = crmReport(
  'area-planned-visits-coverage',
  scope =>
    totals(orThisMonth(scope), { id: 'area_id' }, { planned: measures.planned }, ({ id }) => ({
      name: namesOf(areas, id),
    })),
  {
    sort: ['planned', 'id'],
    rows: 'areas',
    // Does not use the rows of the report: the comparisons cover all areas in the scope and are
    // matched to them by `area_id`.
    extra: async scope => ({
      comparisons: await scope.sorted(
        totals(
          orThisMonth(scope),
          {
            area_id: 'area_id',
            customer_class: 'customer_class',
            is_visited: slot => sql<number>`${slot.visited}`,
          },
          { total_visits: measures.planned },
        ),
        { sort: ['customer_class'], ascending: true },
      ),
    }),
  },
)
