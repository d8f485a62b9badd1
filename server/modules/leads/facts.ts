/*
 * Turns leads into rows that reports can select from. `leads` joins the conditions on company,
 * member, filters and period, and `ofLead` adds those on customer properties, tags and items.
 */
import { and, sql } from 'drizzle-orm'
import { fact, factDates } from '../../core/facts'
import type { ReportScope } from '../../core/report-scope'
import { askedTags, ofCustomer } from '../customers'
import { ofItem } from '../items'
import { items } from '../items/tables'
import { leadItems, leads as table, leadTags } from './tables'

const { country_code, state_id, area_id, industry_id, referral, marketing_provider, campaign_name, status_id } = table

/** The lead's own properties, even after it has become a customer. */
const dimensions = {
  country_code,
  state_id,
  area_id,
  industry_id,
  referral,
  marketing_provider,
  campaign_name,
  status_id,
}

/**
 * Lets the customer filters work on leads by passing lead columns under the names customers use:
 * `customer_id` as `id`, `company` as `company_name`.
 */
const ofLead = (scope: ReportScope) => {
  const { customer_id: id, company: company_name, sub_status_id, created_at } = table
  const [tags, wanted] = [askedTags(scope), ofItem(scope)]
  // Tags and items are tested with subqueries, not joins, so a lead with two wanted tags still
  // gives one row and its cost is counted once. A filter that was not asked for is undefined, and
  // `and` drops it.
  return and(
    ofCustomer(scope, { ...dimensions, id, company_name, sub_status_id, created_at }),
    tags && sql`${table.id} in (select lead_id from ${leadTags} where tag_id in ${tags})`,
    wanted &&
      sql`${table.id} in (select lead_id from ${leadItems} join ${items} on ${items.id} = item_id where ${wanted})`,
  )
}

/**
 * One row for each lead. Never add its `cost` to the cost of customers, because customers take it over from their
 * leads.
 */
export const leads = (scope: ReportScope, { anyPeriod = false, as = 'lead_rows' } = {}) =>
  fact(
    as,
    {
      lead_id: table.id,
      member_id: table.representative_id,
      customer_id: table.customer_id,
      ...dimensions,
      ...factDates(scope, table.created_at),
      costing_type: table.costing_type,
      cost: table.cost,
      is_fresh: sql`(${table.customer_id} is null)`,
      reassigned_at: table.reassigned_at,
    },
    sql`${table} where ${scope.company(table)} and ${scope.member(table.representative_id)} and ${scope.filtered(table)} and ${ofLead(scope)}
      and ${anyPeriod ? sql`true` : scope.during(table.created_at)}`,
  )
