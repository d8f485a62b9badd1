import { and, inArray, isNull, or, sql, type SQL, type SQLWrapper } from 'drizzle-orm'
import type { PgColumn } from 'drizzle-orm/pg-core'
import { alternativeFilters } from '../../core/facts'
import { asId, asList } from '../../core/query'
import type { ReportScope } from '../../core/report-scope'
import { isCountry } from '../central/places'
import { countries } from '../central/tables'
import { tags } from '../common/tables'
import { customers, customerTags } from './tables'
import { tagNames } from './tags'

/** For each column of a customer, the query fields by which reports filter it. */
const askedAs = {
  id: ['customer_id'],
  state_id: ['state_id'],
  area_id: ['area_id', 'area_ids'],
  industry_id: ['industry_id'],
  referral: ['referral'],
  marketing_provider: ['marketing_provider', 'marketing_providers'],
  campaign_name: ['campaign_name'],
  class: ['customer_class'],
  status_id: ['status_id'],
  sub_status_id: ['sub_status_id'],
  creation_method: ['creation_method'],
}

/** A customer, or a lead with the same columns. */
type Party = Partial<Record<keyof typeof askedAs | 'company_name' | 'country_code' | 'created_at', PgColumn>>

const inCountries = (column: PgColumn, given: unknown) => {
  const values = asList(given)
  const named = or(...values.filter(value => value !== 'none').map(isCountry))
  return or(
    named && sql`${column} in (select ${countries.code} from ${countries} where ${named})`,
    values.includes('none') ? isNull(column) : undefined,
  )
}

/**
 * Filters by customer, for every fact. The fact must join `customers`, or name the matching columns of another table.
 */
export const ofCustomer = (scope: ReportScope, party: Party = customers): SQL => {
  const { query } = scope.context
  const { company_name, country_code, created_at } = party
  const chosen = Object.entries(askedAs).map(([name, fields]) => {
    const column = party[name as keyof Party]
    return column && scope.chosen(column, ...fields)
  })
  return and(
    ...chosen,
    company_name && scope.containing([company_name], 'client', 'client_name', 'customer'),
    country_code && and(inCountries(country_code, query.country_code), inCountries(country_code, query.country_id)),
    created_at && scope.during(created_at, 'customer_creation_date_range'),
    sql`true`,
  )!
}

/** The customer's properties in facts, as they are now. */
export const customerDimensions = {
  customer_name: customers.company_name,
  customer_created_at: customers.created_at,
  customer_category_id: customers.category_id,
  customer_class: customers.class,
  country_code: customers.country_code,
  state_id: customers.state_id,
  area_id: customers.area_id,
  industry_id: customers.industry_id,
  referral: customers.referral,
  marketing_provider: customers.marketing_provider,
  campaign_name: customers.campaign_name,
  status_id: customers.status_id,
  company_state: customers.company_state,
  progress: customers.crm_progress,
  sub_status_id: customers.sub_status_id,
}

/** The ids of the tags that a report asks for by names or ids, for use after `in`. */
export const askedTags = ({ context: { query } }: ReportScope) => {
  const names = tagNames([query.tags, query.tag_ids].flatMap(asList))
  const asked = or(
    inArray(tags.name, names),
    inArray(
      tags.id,
      asList(query.tag_ids).flatMap(id => asId(id) ?? []),
    ),
  )
  return names.length ? sql`(select ${tags.id} from ${tags} where ${asked})` : undefined
}

/** A row has a tag if its customer has it. The CRM adds the tags of its call. */
export const ofTags = alternativeFilters<{ customer_id: SQLWrapper; call_id?: SQLWrapper }>(
  (scope, { customer_id }) => {
    const asked = askedTags(scope)
    return (
      asked &&
      sql`${customer_id} in (select ${customerTags.customer_id} from ${customerTags} where ${customerTags.tag_id} in ${asked})`
    )
  },
)
