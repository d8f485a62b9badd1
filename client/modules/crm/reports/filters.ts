/*
 * Collects the filters for CRM reports in one place. Some are passed on unchanged from the filter
 * catalogue and from the customers, items and calls modules, and the rest are built here from the
 * same building blocks. Those built here are functions, so translated texts, options and the
 * current year are worked out when a report asks for its filters and not when the module is
 * loaded.
 */
import { namedRecordGroups } from '@contract/customers'
import { leadCampaignGroup } from '@contract/leads'
import { orderSourceGroup } from '@contract/sales-orders'
import dayjs from 'dayjs'
import {
  all,
  allOrOneOf,
  areaFilter,
  beginningWith,
  choiceFilter,
  cityFilter,
  countryFilter,
  dateRangeFilter,
  fetchEveryMember,
  recordFilter,
  refined,
  textFilter,
} from '@/components/filter/catalogue'
import type { FilterSelectOptions, Payout } from '@/components/filter/definition'
import { t } from '@/core/i18n'
import { useAuthStore } from '@/core/stores/auth'
import { namesFilter, tagsFilter } from '@/modules/customers/filters'
import { callResultFilter } from '../calls/filters'

export {
  allOrOneOf,
  areaFilter,
  cityFilter,
  countryFilter,
  dateRangeFilter,
  dayFilter,
  memberFilter,
  middleOfMonth,
  monthFilter,
  paymentTypeFilter,
  refined,
  shownIf,
  textFilter,
  yearFilter,
} from '@/components/filter/catalogue'
import { sourceOptions } from '@/modules/customers/sources'
export { customerFilter, industryFilter, tagsFilter } from '@/modules/customers/filters'
export { itemCategoryFilter, itemFilter } from '@/modules/items/filters'
export { callOrderFilter } from '../calls/filters'

/**
 * `withAll` puts the catalogue's `all` choice before the sources. Otherwise the list has the
 * sources alone.
 */
export const referralFilter = ({ withAll = false } = {}) =>
  choiceFilter('referral', 'crm.referral', withAll ? [all, ...sourceOptions()] : sourceOptions(), { filterable: true })

/**
 * One result can be chosen by default, several with `multiple`.
 */
export const resultFilter = ({ multiple = false } = {}) => refined(callResultFilter(), { select: { multiple } })

/** Names that are not in the list can be typed. */
export const providerFilter = () =>
  namesFilter('marketing_provider', 'crm.marketing_provider', namedRecordGroups.marketing_provider, { tag: true })

/** The same, but "none" finds customers without an agency. */
export const providerOrNoneFilter = () => {
  // Built first because its search is called again below. The `!` marks there rely on
  // `namesFilter` giving the select a search function.
  const named = providerFilter()
  // This key is the value of the filter, while the name is only the translated text that the user
  // sees.
  const none = { key: 'none', name: t('crm.no_marketing_provider') }
  // The names found get the shape of `none`, with the name as its own key: "North" becomes `{ key:
  // 'North', name: 'North' }`. A search without a result counts as an empty list.
  const fetch = beginningWith(none, async ({ search }) => ({
    data: ((await named.options!.select!.search!(search)) ?? []).map(({ name }) => ({ key: name, name })),
  }))
  // `valueKey` must be 'key'. With the name as the value, the choice of no agency would be sent as
  // a text that depends on the language.
  return refined(named, { select: { search: async search => (await fetch({ search }))?.data, valueKey: 'key' } })
}

/** Several agencies. With `tag`, other names can be typed. */
export const providersFilter = (select?: FilterSelectOptions, label = 'crm.marketing_providers') =>
  namesFilter('marketing_providers', label, namedRecordGroups.marketing_provider, { multiple: true, ...select })

/**
 * Several campaigns can be chosen, and `tag` allows names that are not in the list.
 */
export const campaignsFilter = () =>
  namesFilter('campaign_name', 'crm.campaigns', leadCampaignGroup, { multiple: true, tag: true })

export const classFilter = () =>
  namesFilter('customer_class', 'crm.customer_class', namedRecordGroups.class, { multiple: true, tag: true })

/**
 * These names come from the group for order sources, not from the customers' sources that
 * `referralFilter` offers.
 */
export const orderSourceFilter = () => namesFilter('source', 'shared.source', orderSourceGroup)

export const tagIdsFilter = () => tagsFilter('tag_ids', 'id')

/** A part of the customer's name. */
export const clientFilter = (name: 'client' | 'client_name' = 'client') => textFilter(name, `shared.${name}`)

/**
 * It has a name of its own, so it can stand beside the plain `dateRangeFilter()` in one report, as
 * in `useClientSalesFilters`.
 */
export const creationRangeFilter = () =>
  dateRangeFilter('customer_creation_date_range', 'crm.customer_creation_date_range')

/** A range that cannot be empty. The default is the current year. */
export const yearRangeFilter = () => ({
  ...refined(dateRangeFilter(), { clearable: false }),
  default: [dayjs().startOf('year').toISOString(), dayjs().endOf('year').toISOString()],
})

export const installmentStatusFilter = () =>
  allOrOneOf('installment_status', 'crm.installment_status', {
    closed: 'crm.closed_installment',
    open: 'crm.open_installment',
  })

/** One of the members whose figures the user may see. */
export const representativeFilter = (name = 'representative_id', label = 'shared.representative') =>
  recordFilter(name, label, (params, options) =>
    fetchEveryMember({ ...params, only_leading: !useAuthStore().$can('crm_view_others_reports') }, options),
  )

/** Country, city and area. Each limits the next one: `() => placeFilters(report.payout)`. */
export const placeFilters = (payout: Payout) => [
  countryFilter({ none: true }),
  cityFilter(payout, { none: true }),
  areaFilter(payout),
]

/** The country by its id, and the city: `() => countryAndCityFilters(report.payout)`. */
export const countryAndCityFilters = (payout: Payout) => [countryFilter({ name: 'country_id' }), cityFilter(payout)]
