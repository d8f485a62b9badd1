/*
 * Builds the filters that lists of customers and other screens can offer. Fixed values from the
 * contract become choices at once, through `oneOf`. Short lists such as statuses are loaded whole
 * by `fromList` and searched in the browser, while customers, tags and free names are looked up
 * through the store's search functions. Each filter is made by a function, so stores and settings
 * are read when it is called and not when the module is loaded.
 */
import { costingTypes, marketingSources, progressSteps } from '@contract/crm'
import { companyStates, namedRecordGroups } from '@contract/customers'
import { choiceFilter, recordFilter } from '@/components/filter/catalogue'
import type { FilterSelectOptions, SmartFilterDefinition } from '@/components/filter/definition'
import { localName } from '@/core/i18n'
import { useCentralStore } from '@/core/stores/central'
import { useSharedResourcesStore, type CustomerClass } from '@/core/stores/shared-resources'
import { enabledRoots, rootLabel } from './labels'
import { sourceLabel } from './sources'
import { useCommonCustomersStore } from './store'

/**
 * `search` is left out because each builder supplies its own.
 */
type Select = Omit<FilterSelectOptions, 'search'>

/**
 * The caller's `select` is spread last, so it can also replace the `labelKey`.
 */
export const customerFilter = (name = 'customer_id', select: Select = {}) =>
  recordFilter(name, 'shared.customer', useSharedResourcesStore().searchCustomers, {
    labelKey: 'company_name',
    ...select,
  })

/**
 * A list can be searched by typing only from 11 values on; with 10 or fewer, all are simply shown.
 */
const oneOf = (name: string, label: string, values: readonly string[], labelOf: (value: string) => string) =>
  choiceFilter(
    name,
    label,
    values.map(value => ({ value, label: labelOf(value) })),
    { filterable: values.length > 10 },
  )

export const referralFilter = (name = 'referral') => oneOf(name, 'shared.referral', marketingSources, sourceLabel)

export const costingTypeFilter = () =>
  oneOf('costing_type', 'shared.costing_type', costingTypes, type => `shared.costing_${type}`)

export const companyStateFilter = () =>
  oneOf('state', 'shared.company_state', companyStates, state => `shared.company_state_${state}`)

/**
 * The roots depend on the company's settings, so the choices are those enabled at the time of the
 * call.
 */
export const rootFilter = () => oneOf('root_type', 'shared.customer_root_type', enabledRoots(), rootLabel)

export const progressFilter = () =>
  oneOf('crm_progress', 'shared.crm_progression', Object.keys(progressSteps), step => `shared.company_progress_${step}`)

/** Searches in a short list that is loaded completely. */
const fromList = (
  name: string,
  label: string,
  all: () => Promise<object[] | undefined>,
  select: Select = {},
): SmartFilterDefinition => ({
  name,
  type: 'select',
  options: { label, select: { search: all, filterable: true, ...select } },
})

/**
 * Takes the entries without a parent and resolves their names to the current language.
 */
const mainOnes = (all: CustomerClass[]) =>
  all.filter(({ parent_id }) => !parent_id).map(({ id, name }) => ({ id, name: localName(name) }))

/**
 * Needs the finer classes nested in `children`; entries without them add nothing. A main class
 * "Open" with the child "Waiting" gives "Open / Waiting" under the child's id, which keeps equal
 * names below different classes apart.
 */
const finerOnes = (all: CustomerClass[]) =>
  all.flatMap(({ name: main, children = [] }) =>
    children.map(({ id, name }) => ({ id, name: `${localName(main)} / ${localName(name)}` })),
  )

/**
 * Both status filters start from this one list and differ only in the part they take from it.
 */
const statuses = () => useSharedResourcesStore().allCustomerStatuses()

export const statusFilter = () => fromList('status_id', 'shared.status', () => statuses().then(mainOnes))

export const subStatusFilter = () =>
  fromList('sub_status_id', 'shared.company_sub_status', () => statuses().then(finerOnes))

export const kindFilter = () =>
  fromList('kind_id', 'shared.customer_kind', () => useSharedResourcesStore().allCustomerKinds().then(mainOnes))

export const customerCategoryFilter = (name = 'category_id') =>
  fromList(name, 'shared.customer_category', () => useCommonCustomersStore().allCustomerCategories())

/**
 * The result is undefined if the request brings nothing, which `fromList` allows for its loader.
 */
export const industryFilter = () =>
  fromList('industry_id', 'shared.industry', async () => (await useCentralStore().fetchIndustries())?.data)

/**
 * The filter's value is the tag's name unless the caller asks for ids, so `valueKey` must match
 * what the receiving request expects.
 */
export const tagsFilter = (name = 'tags', valueKey: 'name' | 'id' = 'name') =>
  recordFilter(name, 'shared.tags', useSharedResourcesStore().fetchTags, { valueKey, multiple: true })

/** A filter for the names that members have added to a group. */
export const namesFilter = (name: string, label: string, group: string, select?: Select) =>
  recordFilter(
    name,
    label,
    (params, options) => useSharedResourcesStore().fetchNamedRecords({ ...params, group }, options),
    { valueKey: 'name', ...select },
  )

/** A filter for one of the customer's fields with free names, such as his class or marketing agency. */
export const namedRecordFilter = (field: keyof typeof namedRecordGroups, label: string, name: string = field) =>
  namesFilter(name, label, namedRecordGroups[field])
